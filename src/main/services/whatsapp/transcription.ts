import { readFile } from 'node:fs/promises';

import { db } from '@main/db';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import { resolvePhysicalPath } from '@main/utils/media';
import { messages } from '@shared/db/schema';
import { and, eq } from 'drizzle-orm';

import { fileReading, recordReading } from '../ai/file-reading';
import { cloudAccountService } from '../cloud-account.service';
import { centralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { mimeTypeOf } from './media';

const LIMIT_MS = 60_000;

const WORDS = {
  audio: {
    found: '[Áudio transcrito]: ',
    empty: '[Áudio sem fala detectada]',
    failed: '[Cliente enviou um áudio]',
    mimetype: 'audio/ogg',
  },
  image: {
    found: '[Imagem enviada pelo cliente]: ',
    empty: '[Imagem sem descrição disponível]',
    failed: '[Cliente enviou uma imagem]',
    mimetype: 'image/jpeg',
  },
};

/** The text that is stored for a file that has neither a caption nor a name. */
export const LABELS = { audio: '🎵 Áudio', image: '🖼️ Imagem', video: '🎬 Vídeo', document: '📎 Documento', text: '' };

type Message = Pick<typeof messages.$inferSelect, 'id' | 'type' | 'content' | 'mediaPath'>;

/** Puts a message into words for the AI attendant, even a voice note or a photo. Never rejects. */
export async function wordsOf({ id, type, content, mediaPath }: Message): Promise<string> {
  if (type !== 'audio' && type !== 'image') return content;
  const { found, empty, failed, mimetype } = WORDS[type];
  if (content.includes(found) || content.includes(empty)) return content; // the file has been transcribed already
  const caption = content === LABELS[type] ? '' : `${content}\n`;
  try {
    if (!mediaPath) throw new Refusal('O arquivo não chegou.');
    const text = await transcribe(resolvePhysicalPath(mediaPath), mimeTypeOf(mediaPath) ?? mimetype);
    const words = caption + (text ? found + text : empty);
    // If the customer has deleted the message meanwhile, its type is now 'text', and the transcript must not be stored.
    const isUndeleted = and(eq(messages.id, id), eq(messages.type, type));
    const { changes } = db.update(messages).set({ content: words }).where(isUndeleted).run();
    if (changes > 0) announce('message:updated', { id, type, content: words });
    return words;
  } catch (error) {
    loggerService.warn('ZarnZap', 'Falha ao transcrever mídia', error);
    return caption + failed;
  }
}

async function transcribe(path: string, mimeType: string): Promise<string> {
  const token = cloudAccountService.getAiToken();
  if (!token) throw new Refusal('O serviço de IA não está autenticado.');
  const base64Data = (await readFile(path)).toString('base64');
  const answer = await centralServer.post('/api/ai/transcribe', {
    body: { mimeType, base64Data },
    token,
    timeoutMs: LIMIT_MS,
    reply: fileReading,
  });
  if (answer.kind !== 'accepted') throw new Refusal(answer.error ?? 'Erro desconhecido do servidor de IA');
  recordReading(answer.reply);
  return answer.reply.response?.text?.trim() ?? '';
}
