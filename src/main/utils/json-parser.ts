import { messageOf, Refusal } from './errors';

const CODE_BLOCK = /```(?:json)?\s*([\s\S]*?)```/;
const CLOSING: Record<string, string> = { '{': '}', '[': ']' };

/** Returns the JSON value in an AI's reply. Sentences may surround it, and its last brackets may be missing. */
export function extractJson(raw: string | null | undefined): unknown {
  if (!raw) throw new Refusal('Resposta da IA vazia.');
  const text = (CODE_BLOCK.exec(raw)?.[1] ?? raw).trim();
  const repaired = text + missingBrackets(text);

  let fault = '';
  for (const candidate of [raw, text, betweenBrackets(text), repaired]) {
    try {
      return JSON.parse(candidate) as unknown;
    } catch (error) {
      fault = messageOf(error);
    }
  }
  console.error('[JsonParser] Falha crítica ao parsear JSON:', { text, repaired, fault });
  throw new Refusal('Falha no parse do JSON da IA: a resposta está incompleta ou em outro formato.');
}

function betweenBrackets(text: string): string {
  const start = text.search(/[{[]/);
  const end = Math.max(text.lastIndexOf('}'), text.lastIndexOf(']'));
  return start === -1 ? '' : text.slice(start, end + 1);
}

function missingBrackets(text: string): string {
  const open: string[] = [];
  for (const character of text) {
    const closing = CLOSING[character];
    if (closing) open.push(closing);
    else if (character === open.at(-1)) open.pop();
  }
  return open.reverse().join('');
}
