import { parseDbDate } from '@renderer/lib/format';
import type { Tone } from '@renderer/ui';
import type { ConversationEntry, ConversationFilter } from '@shared/channels/conversations';
import { mentions, phoneMentions, searchedPhone } from '@shared/utils/search';
import { formatDistance } from 'date-fns/formatDistance';
import { ptBR } from 'date-fns/locale/pt-BR';
import { Bot, Check, Hand, type LucideIcon, MessageCircle, UserRound } from 'lucide-react';

interface StatusLook {
  badge: string;
  tone: Tone;
  icon: LucideIcon;
  /** The icon's meaning, for screen readers. */
  meaning: string;
  /** The CSS class with the colour of the customer's avatar. */
  avatar: string;
}

const STATUS_LOOKS: Readonly<Record<ConversationEntry['status'], StatusLook>> = {
  bot: { badge: '🤖 Bot', tone: 'info', icon: Bot, meaning: 'O atendente virtual responde', avatar: 'tint-success' },
  active: {
    badge: '👤 Em atendimento',
    tone: 'warning',
    icon: UserRound,
    meaning: 'A equipe atende',
    avatar: 'tint-warning',
  },
  transferred: {
    badge: '🙋 Aguardando',
    tone: 'danger',
    icon: Hand,
    meaning: 'Aguardando atendimento',
    avatar: 'tint-warning',
  },
  resolved: { badge: '✅ Resolvido', tone: 'success', icon: Check, meaning: 'Resolvida', avatar: 'tint-muted' },
};

const OPEN: StatusLook = {
  badge: '💬 Em aberto',
  tone: 'neutral',
  icon: MessageCircle,
  meaning: 'Em aberto',
  avatar: 'tint-success',
};

/** While the AI attendant is off, its chats are shown as open, because staff must answer them. */
export const lookOf = (status: ConversationEntry['status'], isAttendantOn: boolean): StatusLook =>
  status === 'bot' && !isAttendantOn ? OPEN : STATUS_LOOKS[status];

export const CONVERSATION_FILTERS: readonly { value: ConversationFilter; label: string }[] = [
  { value: 'all', label: 'Todas' },
  { value: 'bot', label: 'Bot' },
  { value: 'human', label: 'Humano' },
  { value: 'unread', label: 'Não lidas' },
  { value: 'resolved', label: 'Resolvidas' },
];

const PASSES: Record<ConversationFilter, (conversation: ConversationEntry) => boolean> = {
  all: () => true,
  bot: ({ status }) => status === 'bot',
  human: ({ status }) => status === 'active' || status === 'transferred',
  unread: ({ unreadCount }) => unreadCount > 0,
  resolved: ({ status }) => status === 'resolved',
};

export const nameOf = ({ customerName }: ConversationEntry): string => customerName || 'Cliente';

/**
 * Filters the loaded chats at once, without waiting for the back end's search. Both must use the same rules, or else
 * this filter would hide chats that the back end has found.
 */
export function findConversations(
  conversations: ConversationEntry[],
  search: string,
  filter: ConversationFilter,
): ConversationEntry[] {
  const phone = searchedPhone(search);
  return conversations.filter(
    (conversation) =>
      PASSES[filter](conversation) &&
      (mentions(nameOf(conversation), search) || (phone && phoneMentions(conversation.customerPhone ?? '', phone))),
  );
}

/** How long ago the last message was, such as "há cerca de 2 horas". */
export function formatAge(lastMessageAt: string | null, now: Date): string {
  if (!lastMessageAt) return 'Sem data';
  const date = parseDbDate(lastMessageAt);
  if (!date) return 'Data inválida';
  // `now` is up to 30 seconds old, so a new message can be later than `now`. Its age is then shown as 0.
  return formatDistance(date, Math.max(now.getTime(), date.getTime()), { locale: ptBR, addSuffix: true });
}
