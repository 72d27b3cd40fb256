import { extname } from 'node:path';

import { messageOf, Refusal } from '@main/utils/errors';
import { IMAGE_FOLDERS, type ImageFolder, saveImageWithHash } from '@main/utils/media';

import type { CallingWindow, ChosenFile } from '../shell/window';
import { loggerService } from './logger.service';

const PICTURES = ['.jpg', '.jpeg', '.png', '.gif', '.webp'];

/** Stores the restaurant's own pictures: of dishes, of categories, and its logo. */
class PicturesService {
  /** Lets the user choose a picture file, stores it, and resolves to its `media://` URI. Null if nothing was chosen. */
  async choose(window: CallingWindow | undefined, folder: ImageFolder): Promise<string | null> {
    if (!IMAGE_FOLDERS.includes(folder)) throw new Refusal('Pasta de imagens inválida');
    if (!window) throw new Refusal('A imagem só pode ser escolhida no computador principal do restaurante');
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

/**
 * Converts a picture to a JPEG of the size that the screens need. Photos are turned upright, and transparent parts
 * become white.
 */
export async function shrinkPicture(bytes: Buffer, folder: ImageFolder): Promise<Buffer> {
  // Load `sharp` only here, so that ZarnFood also starts where it can't be loaded. There, `keep` stores the original
  // picture.
  const { default: sharp } = await import('sharp');
  const picture = sharp(bytes).rotate().flatten({ background: '#ffffff' });
  const sized =
    folder === 'logos'
      ? picture.resize({ width: 500, withoutEnlargement: true })
      : picture.resize(512, 512, { fit: 'cover', position: 'centre' });
  return sized.jpeg({ quality: 80 }).toBuffer();
}

export const picturesService = new PicturesService();
