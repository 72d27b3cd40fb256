import { createHash } from 'node:crypto';
import { mkdir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { Refusal } from '@main/utils/errors';
import type { MessageType } from '@shared/types/values';
import { LARGEST_CHAT_FILE } from '@shared/utils/chat-files';
import { writeFile } from 'atomically';

const FOLDER = 'media';

/** The code of the error for a file that is too large. After this error the download isn't tried again. */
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

/**
 * The file extensions that staff may open with a click. Customers might send others, such as ".exe", that start a
 * program.
 */
const HARMLESS = /^\.(pdf|docx?|xlsx?|odt|txt|csv|zip|jpe?g|png|webp|gif|mp4|avi|mov|mp3|m4a|ogg|wav)$/i;

/** A MIME type without its parameters: "audio/ogg; codecs=opus" gives "audio/ogg". */
export const plainMimeType = (mimetype: string): string => mimetype.split(';')[0]!.trim().toLowerCase();

export const getExtFromMime = (mimetype: string): string => EXTENSIONS[plainMimeType(mimetype)] ?? '.bin';

export const mimeTypeOf = (path: string): string | undefined =>
  Object.keys(EXTENSIONS).find((mimetype) => EXTENSIONS[mimetype] === extname(path).toLowerCase());

export function messageTypeOf(mimetype: string): MessageType {
  const [kind] = mimetype.split('/', 1);
  return kind === 'image' || kind === 'audio' || kind === 'video' ? kind : 'document';
}

/** Reads a customer's file into memory. Throws as soon as the file exceeds the size limit. */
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

export async function keepFile(
  bytes: Uint8Array,
  { name = '', mimetype }: { name?: string; mimetype: string },
): Promise<string> {
  const extension = HARMLESS.test(extname(name)) ? extname(name).toLowerCase() : getExtFromMime(mimetype);
  // The name is a hash of the content, so that the sender can't choose it.
  const path = join(FOLDER, createHash('md5').update(bytes).digest('hex') + extension);
  const file = join(userDataFolder, path);
  // Write the file again if its size is wrong: old versions of ZarnFood could leave half a file.
  const known = await stat(file).catch(() => undefined);
  if (known?.size !== bytes.length) {
    await mkdir(join(userDataFolder, FOLDER), { recursive: true });
    await writeFile(file, Buffer.from(bytes));
  }
  return path;
}
