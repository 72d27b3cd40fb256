import { extname } from 'node:path';

import { messageOf, Refusal } from '@main/utils/errors';
import { IMAGE_FOLDERS, type ImageFolder, saveImageWithHash } from '@main/utils/media';

import type { CallingWindow, ChosenFile } from '../shell/window';
import { loggerService } from './logger.service';

const PICTURES = ['.jpg', '.jpeg', '.png', '.gif', '.webp'];

/** The restaurant's own pictures: of its dishes, its categories and itself. */
class PicturesService {
  /** Lets the user of a window pick one, and keeps it. Null when nothing was chosen. */
  async choose(window: CallingWindow | undefined, folder: ImageFolder): Promise<string | null> {
    if (!IMAGE_FOLDERS.includes(folder)) throw new Refusal('Pasta de imagens inválida');
    if (!window) throw new Refusal('A imagem só pode ser escolhida no computador do ZarnFood');
    const picture = await window.chooseFile({ accept: PICTURES });
    if (!picture) return null;
    if (!PICTURES.includes(extname(picture.name).toLowerCase())) throw new Refusal('Escolha um arquivo de imagem');
    return keep(picture, folder);
  }
}

async function keep({ name, bytes }: ChosenFile, folder: ImageFolder): Promise<string> {
  try {
    return saveImageWithHash(await shrinkPicture(bytes, folder), folder);
  } catch (error) {
    const message = `Erro ao otimizar imagem no upload: ${messageOf(error)}. Usando buffer original.`;
    loggerService.error('Pictures', message, error);
    return saveImageWithHash(bytes, folder, extname(name));
  }
}

/** As large as its place on the screen needs it, upright, and on white where it was transparent. */
export async function shrinkPicture(bytes: Buffer, folder: ImageFolder): Promise<Buffer> {
  // Loaded here: where the system lacks a library for it, only pictures stay large.
  const { default: sharp } = await import('sharp');
  const picture = sharp(bytes).rotate().flatten({ background: '#ffffff' });
  const sized =
    folder === 'logos'
      ? picture.resize({ width: 500, withoutEnlargement: true })
      : picture.resize(512, 512, { fit: 'cover', position: 'centre' });
  return sized.jpeg({ quality: 80 }).toBuffer();
}

export const picturesService = new PicturesService();
