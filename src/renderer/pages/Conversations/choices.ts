/**
 * Holds fixed choices for the chat pages: the personality traits in named groups, a row of emojis
 * and a blank address. These are plain constants that other code shares, so they must be copied
 * before anything is changed in them, as the address form does with `EMPTY_ADDRESS`.
 */
export interface PersonalityTrait {
  /** The value that is stored in the settings and sent to the AI model. */
  id: string;
  label: string;
  /** The id of the trait that is deselected when this one is chosen. */
  opposite?: string;
}

/**
 * A pair of opposites is declared on both traits, such as `formal` and `casual`, so that it works
 * whichever is chosen first. Renaming one id means changing its partner's `opposite` too.
 */
export const PERSONALITY_TRAIT_GROUPS: readonly {
  name: string;
  description: string;
  traits: readonly PersonalityTrait[];
}[] = [
  {
    name: 'Estilo de Comunicação',
    description: 'Como a mensagem é estruturada',
    traits: [
      { id: 'direto', label: 'Direto' },
      { id: 'sintetico', label: 'Sintético' },
      { id: 'detalhista', label: 'Detalhista' },
      { id: 'pratico', label: 'Prático' },
    ],
  },
  {
    name: 'Tom',
    description: 'A linguagem utilizada',
    traits: [
      { id: 'formal', label: 'Formal', opposite: 'casual' },
      { id: 'casual', label: 'Casual', opposite: 'formal' },
      { id: 'irreverente', label: 'Irreverente' },
      { id: 'sofisticado', label: 'Sofisticado' },
    ],
  },
  {
    name: 'Postura',
    description: 'Como se posiciona em relação ao usuário',
    traits: [
      { id: 'empatico', label: 'Empático' },
      { id: 'mentor', label: 'Mentor' },
      { id: 'especialista', label: 'Especialista' },
      { id: 'amigavel', label: 'Amigável' },
    ],
  },
  {
    name: 'Energia',
    description: 'O ritmo e intensidade da comunicação',
    traits: [
      { id: 'calmo', label: 'Calmo', opposite: 'vibrante' },
      { id: 'vibrante', label: 'Vibrante', opposite: 'calmo' },
      { id: 'discreto', label: 'Discreto' },
      { id: 'entusiasta', label: 'Entusiasta' },
    ],
  },
];

/**
 * Splitting at spaces keeps an emoji made of several code points, such as the heart, in one piece.
 * A double space would add an empty entry.
 */
export const QUICK_EMOJIS = '😊 👍 🙏 ❤️ 😂 🔥 ✅ ⭐ 🎉 👋 🤝 💯 😍 🥰 😎 🍕 🍔 🥤 📦 ⏰'.split(' ');

/**
 * The form for a new address takes its field names from these keys and trims each value, so the
 * values must be strings.
 */
export const EMPTY_ADDRESS = { street: '', number: '', complement: '', neighborhood: '', city: '' };
