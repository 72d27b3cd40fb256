/*
 * Sends a dish's name and description to the central server and saves the picture that comes back.
 * The server's JSON passes through a schema, its base64 text becomes bytes, and the caller gets
 * the path of the saved file. Each failure on the way ends in a `Refusal`.
 */
import { Refusal } from '@main/utils/errors';
import { saveImageWithHash } from '@main/utils/media';
import { z } from 'zod';

import { cloudAccountService } from '../cloud-account.service';
import { centralServer, type CentralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { AI_TIMEOUT_MS } from './menu-import.service';

/**
 * A missing, malformed or empty image becomes `undefined` here, so `generate` can report it with
 * its own message. `success` has no such fallback and must be true.
 */
const reply = z.object({
  success: z.literal(true),
  response: z
    .object({ imageBytes: z.string().min(1) })
    .optional()
    .catch(undefined),
});

/** Lets the AI draw a picture of a dish and stores it as a file. The caller must store its path in the product. */
export class ProductImageService {
  private readonly server: CentralServer;
  private readonly getToken: () => string | undefined;

  /**
   * The token comes from a function, so each picture uses the token that is current then, not the
   * one from startup.
   */
  constructor(server = centralServer, getToken = () => cloudAccountService.getAiToken()) {
    this.server = server;
    this.getToken = getToken;
  }

  async generate({ name, description }: { name: string; description?: string | null }): Promise<string> {
    loggerService.info('Menu', `Gerando imagem com IA para o produto: ${name}`);
    const token = this.getToken();
    if (!token)
      throw new Refusal('Serviço de IA não autenticado. Saia, entre de novo com e-mail e senha e tente outra vez.');

    const answer = await this.server.post('/api/ai/generate-image', {
      body: { name, description },
      token,
      timeoutMs: AI_TIMEOUT_MS,
      reply,
    });
    if (answer.kind !== 'accepted') throw new Refusal(answer.error ?? 'Erro desconhecido do servidor de IA');
    const { response } = answer.reply;
    if (!response) throw new Refusal('Nenhum dado de imagem foi retornado do servidor');

    const imagePath = saveImageWithHash(Buffer.from(response.imageBytes, 'base64'), 'products', '.jpg');
    loggerService.info('Menu', `Imagem gerada por IA salva/reaproveitada: ${imagePath}`);
    return imagePath;
  }
}

export const productImageService = new ProductImageService();
