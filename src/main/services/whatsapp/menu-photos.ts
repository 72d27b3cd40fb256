import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { basename, extname, join, sep } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { readSetting, writeSetting } from '@main/db/settings';
import type { CallingWindow } from '@main/shell/window';
import { isRefusal, Refusal } from '@main/utils/errors';
import { resolvePhysicalPath } from '@main/utils/media';
import type { MessageSender } from '@shared/types/values';
import { writeFile } from 'atomically';

import { loggerService } from '../logger.service';
import { answerAsStaff, sendWhenReachable } from './answers';
import { addressOf, type Chat, findChat, keepSent } from './chats';
import { NOT_CONNECTED } from './client';
import { sendFile, sendTextUnlessJustSent, type SentFile } from './sending';

const FOLDER = 'menu_images';
const PICTURES = ['.jpg', '.jpeg', '.png', '.webp'];

/** The answer when the user has closed the file dialog without choosing a file. */
const NONE_CHOSEN = { success: false, canceled: true } as const;

export const MENU_FOLLOWS = 'Segue o nosso cardápio:';

/** Resolves to the number of sent photos. Skips photos that fail, but rejects if WhatsApp can't be reached. */
export async function sendMenuPhotos(
  chat: Chat,
  { content, sentBy }: { content: string; sentBy: MessageSender },
): Promise<number> {
  let count = 0;
  for (const stored of readSetting('ai_menu_images')) {
    try {
      const photo = await readPhoto(stored);
      const send = async (id?: string) => {
        const mediaPath = await sendFile(addressOf(chat), photo, id);
        keepSent(chat.id, { content, sentBy, type: 'image', mediaPath });
      };
      // If WhatsApp can't be reached, the AI attendant waits for the connection. Staff get an error at once instead.
      await (sentBy === 'bot' ? sendWhenReachable(send) : send());
      count++;
    } catch (error) {
      if (isRefusal(error, NOT_CONNECTED)) throw error;
      loggerService.warn('ZarnZap', `A foto do cardápio ${stored} não pôde ser enviada`, error);
    }
  }
  return count;
}

/**
 * Returns the full path of a stored menu photo. Undefined if it is outside the photo folder, because such files mustn't
 * be sent or deleted.
 */
function fileOf(stored: string): string | undefined {
  const path = resolvePhysicalPath(stored);
  return path.startsWith(join(userDataFolder, FOLDER) + sep) ? path : undefined;
}

async function readPhoto(stored: string): Promise<SentFile> {
  const path = fileOf(stored);
  if (!path) throw new Refusal('A foto não está na pasta do cardápio.');
  const extension = extname(path).slice(1).toLowerCase();
  const mimetype = `image/${extension === 'jpg' ? 'jpeg' : extension}`;
  return { bytes: await readFile(path), name: basename(path), mimetype };
}

/** Opens a file dialog and adds the chosen pictures to the menu photos. Resolves to the paths of all menu photos. */
export async function addMenuPhotos(
  window: CallingWindow | undefined,
): Promise<{ paths: string[] } | typeof NONE_CHOSEN> {
  if (!window) throw new Refusal('As fotos só podem ser escolhidas no computador principal do restaurante');
  const chosen = await window.chooseFiles({ accept: PICTURES });
  if (chosen.length === 0) return NONE_CHOSEN;
  if (chosen.some(({ name }) => !PICTURES.includes(extname(name).toLowerCase()))) {
    throw new Refusal('Escolha arquivos de imagem');
  }
  await mkdir(join(userDataFolder, FOLDER), { recursive: true });
  const added: string[] = [];
  for (const { name, bytes } of chosen) {
    const path = join(FOLDER, `${randomUUID()}${extname(name).toLowerCase()}`);
    await writeFile(join(userDataFolder, path), bytes);
    added.push(path);
  }
  const paths = [...readSetting('ai_menu_images'), ...added];
  writeSetting('ai_menu_images', paths);
  return { paths };
}

export async function deleteMenuPhoto(stored: string): Promise<{ paths: string[] }> {
  const known = readSetting('ai_menu_images');
  const file = known.includes(stored) ? fileOf(stored) : undefined;
  if (file) await rm(file, { force: true });
  const paths = readSetting('ai_menu_images').filter((path) => path !== stored);
  writeSetting('ai_menu_images', paths);
  return { paths };
}

/**
 * Sends the photos of the menu to a chat, after staff have clicked "Enviar Cardápio". Rejects if none could be sent.
 */
export async function sendMenu(conversationId: number): Promise<void> {
  if (readSetting('ai_menu_images').length === 0) throw new Refusal('Nenhuma imagem de cardápio configurada.');
  const chat = findChat(conversationId);
  if (!chat) throw new Refusal('Conversation not found');
  await answerAsStaff(chat, async () => {
    if (await sendTextUnlessJustSent(addressOf(chat), MENU_FOLLOWS))
      keepSent(chat.id, { content: MENU_FOLLOWS, sentBy: 'human' });
    const sent = await sendMenuPhotos(chat, { content: '🖼 Imagem do cardápio', sentBy: 'human' });
    if (sent === 0)
      throw new Refusal(
        'Nenhuma foto do cardápio pôde ser enviada. Carregue as fotos de novo em "Configurar Persona da IA".',
      );
  });
}
