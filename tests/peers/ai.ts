import { type AiQuestion, answerCustomer } from './attendant';
import { paint } from './picture';

type Body = Record<string, unknown>;
type Route = (body: Body, account: object | undefined) => { status: number; body: unknown };

const MENU = [
  { categoryName: 'Pizzas', name: 'Margherita', description: 'Molho, muçarela e manjericão', price: 49.9 },
  { categoryName: 'Pizzas', name: 'Calabresa', description: 'Calabresa e cebola', price: 47.5 },
  { categoryName: 'Bebidas', name: 'Guaraná lata', description: null, price: 7, needsPreparation: false },
];

const signedIn =
  (answer: (body: Body) => object): Route =>
  (body, account) =>
    account
      ? { status: 200, body: { success: true, response: answer(body) } }
      : { status: 401, body: { error: 'Sessão expirada' } };

/**
 * Transcribes a voice note. Tests send a text file as the recording, and get its text back. A real recording isn't
 * text, and gets a fixed transcription.
 */
const transcribe = (text: string) => (text.includes('\uFFFD') ? 'algo que só uma pessoa entende' : text);

/**
 * A stand-in for the central server's AI. It reads the same menu from every photo, creates a picture of a single colour
 * for each dish, transcribes voice notes, and answers customers with the script in `attendant.ts`.
 */
export const aiRoutes: Record<string, Route> = {
  '/api/ai/extract-menu': signedIn(() => ({
    // AI models often wrap their JSON in a code block.
    text: `\`\`\`json\n${JSON.stringify(MENU, null, 2)}\n\`\`\``,
    model: 'modelo-de-teste',
    usage: { promptTokenCount: 1200, candidatesTokenCount: 300, totalTokenCount: 1500 },
  })),
  '/api/ai/chat': signedIn((question) => ({
    text: JSON.stringify(answerCustomer(question as unknown as AiQuestion)),
    model: 'modelo-de-teste',
    usage: { promptTokens: 900, completionTokens: 100, totalTokens: 1000 },
  })),
  '/api/ai/transcribe': signedIn(({ base64Data }) => ({
    text: transcribe(Buffer.from(String(base64Data), 'base64').toString()),
    usage: { promptTokenCount: 90, candidatesTokenCount: 10, totalTokenCount: 100 },
  })),
  '/api/ai/generate-image': signedIn(({ name }) => ({ imageBytes: paint(String(name)).toString('base64') })),
};
