import { createHash } from 'node:crypto';
import { mkdir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { Refusal } from '@main/utils/errors';
import type { MessageType } from '@shared/types/values';
import { LARGEST_CHAT_FILE } from '@shared/utils/chat-files';
import { writeFile } from 'atomically';

const FOLDER = 'media';

/** The code of a file's refusal that no other try mends. */
export const TOO_LARGE = 'file_too_large';
export const tooLarge = () => new Refusal('O arquivo é grande demais para ser guardado.', { code: TOO_LARGE });

const EXTENSIONS: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/webp': '.webp',
  'image/gif': '.gif',
  'video/mp4': '.mp4',
  'audio/ogg': '.ogg',
  'audio/mpeg': '.mp3',
  'audio/mp4': '.m4a',
  'application/pdf': '.pdf',
  'application/msword': '.doc',
};

/** Staff open what customers send with a click: nothing that runs keeps its name. */
const HARMLESS = /^\.(pdf|docx?|xlsx?|odt|txt|csv|zip|jpe?g|png|webp|gif|mp4|avi|mov|mp3|m4a|ogg|wav)$/i;

/** "audio/ogg" of "audio/ogg; codecs=opus". */
export const plainMimeType = (mimetype: string): string => mimetype.split(';')[0]!.trim().toLowerCase();

export const getExtFromMime = (mimetype: string): string => EXTENSIONS[plainMimeType(mimetype)] ?? '.bin';

/** Of a file that is kept here; undefined for an extension of its own. */
export const mimeTypeOf = (path: string): string | undefined =>
  Object.keys(EXTENSIONS).find((mimetype) => EXTENSIONS[mimetype] === extname(path).toLowerCase());

export function messageTypeOf(mimetype: string): MessageType {
  const [kind] = mimetype.split('/', 1);
  return kind === 'image' || kind === 'audio' || kind === 'video' ? kind : 'document';
}

/** The bytes of a file that a stranger sends: one that is too large isn't read to its end. */
export async function readBytes(chunks: AsyncIterable<Uint8Array>): Promise<Uint8Array> {
  const kept: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of chunks) {
    size += chunk.length;
    if (size > LARGEST_CHAT_FILE) throw tooLarge();
    kept.push(chunk);
  }
  return Buffer.concat(kept);
}

/**
 * Keeps a file of a chat under the digest of its bytes: no sender chooses its name, and what goes to a hundred
 * customers lies there once. Answers its path as the database holds it.
 */
export async function keepFile(
  bytes: Uint8Array,
  { name = '', mimetype }: { name?: string; mimetype: string },
): Promise<string> {
  const extension = HARMLESS.test(extname(name)) ? extname(name).toLowerCase() : getExtFromMime(mimetype);
  const path = join(FOLDER, createHash('md5').update(bytes).digest('hex') + extension);
  const file = join(userDataFolder, path);
  // The size tells a file whose writing was cut short from a whole one.
  const known = await stat(file).catch(() => undefined);
  if (known?.size !== bytes.length) {
    await mkdir(join(userDataFolder, FOLDER), { recursive: true });
    await writeFile(file, Buffer.from(bytes));
  }
  return path;
}
