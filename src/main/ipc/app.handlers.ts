import { extname } from 'node:path';

import { postalCodes } from '../services/customers/postal-codes';
import { loggerService } from '../services/logger.service';
import type { ChosenFile } from '../shell/window';
import { messageOf, Refusal } from '../utils/errors';
import { IMAGE_FOLDERS, type ImageFolder, saveImageWithHash } from '../utils/media';
import { handle } from './register';

const PICTURES = ['.jpg', '.jpeg', '.png', '.gif', '.webp'];

export function registerAppHandlers(): void {
  handle(
    'app:uploadImage',
    async (event, folder) => {
      if (!IMAGE_FOLDERS.includes(folder)) throw new Refusal('Pasta de imagens inválida');
      if (!event) throw new Refusal('A imagem só pode ser escolhida no computador do ZarnFood');
      const picture = await event.chooseFile({ accept: PICTURES });
      if (!picture) return null;
      if (!PICTURES.includes(extname(picture.name).toLowerCase())) throw new Refusal('Escolha um arquivo de imagem');
      return storePicture(picture, folder);
    },
    'window',
  );

  handle('app:findAddress', (_event, postalCode) => postalCodes.find(postalCode), 'staff');
}

async function storePicture({ name, bytes }: ChosenFile, folder: ImageFolder): Promise<string> {
  try {
    return saveImageWithHash(await shrink(bytes, folder), folder);
  } catch (error) {
    const message = `Erro ao otimizar imagem no upload: ${messageOf(error)}. Usando buffer original.`;
    loggerService.error('AppHandlers', message, error);
    return saveImageWithHash(bytes, folder, extname(name));
  }
}

/** As large as its place on the screen needs it, upright, and on white where it was transparent. */
async function shrink(bytes: Buffer, folder: ImageFolder): Promise<Buffer> {
  // Loaded here: where the system lacks a library for it, only pictures stay large.
  const { default: sharp } = await import('sharp');
  const picture = sharp(bytes).rotate().flatten({ background: '#ffffff' });
  const sized =
    folder === 'logos'
      ? picture.resize({ width: 500, withoutEnlargement: true })
      : picture.resize(512, 512, { fit: 'cover', position: 'centre' });
  return sized.jpeg({ quality: 80 }).toBuffer();
}
