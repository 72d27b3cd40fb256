import { Refusal, textFor } from '@main/utils/errors';
import { extractJson } from '@main/utils/json-parser';
import type { MenuPhoto } from '@shared/channels/menu';
import type { MenuImportItem } from '@shared/schemas/menu';
import { readWrittenMoney } from '@shared/utils/money';
import { z } from 'zod';

import { cloudAccountService } from '../cloud-account.service';
import { type CentralAnswer, centralServer, type CentralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { fileReading, recordReading } from './file-reading';

/** The timeout is long, because the model reads all photos before it answers. */
export const AI_TIMEOUT_MS = 90_000;

/** Turns photos of a printed menu into a list of dishes. Staff check the list before anything is stored. */
export class MenuImportService {
  private readonly server: CentralServer;
  private readonly getToken: () => string | undefined;

  constructor(server = centralServer, getToken = () => cloudAccountService.getAiToken()) {
    this.server = server;
    this.getToken = getToken;
  }

  async analyzeImages(photos: MenuPhoto[]): Promise<MenuImportItem[]> {
    const token = this.getToken();
    if (!token) {
      throw new Refusal(
        'Serviço de IA não autenticado (Falta JWT). Saia, entre de novo com e-mail e senha e tente outra vez.',
      );
    }
    loggerService.info('MenuImport', `Enviando ${photos.length} imagens para análise`);
    try {
      const images = photos.map(({ imageBase64, mimeType }) => ({ base64Data: imageBase64, mimeType }));
      const answer = await this.server.post('/api/ai/extract-menu', {
        body: { images },
        token,
        timeoutMs: AI_TIMEOUT_MS,
        reply: fileReading,
      });
      if (answer.kind !== 'accepted') throw new Refusal(describe(answer));
      const items = this.readAnswer(answer.reply);
      loggerService.info('MenuImport', `Importação concluída: ${items.length} itens encontrados`);
      return items;
    } catch (error) {
      loggerService.error('MenuImport', 'Erro na análise de imagens', error);
      throw new Refusal(`Falha na análise das imagens: ${textFor(error)}`, { cause: error });
    }
  }

  private readAnswer(answer: z.output<typeof fileReading>): MenuImportItem[] {
    const text = answer.response?.text;
    if (!text) throw new Refusal('O modelo não retornou uma resposta válida pelo proxy.');
    recordReading(answer);
    return readMenuItems(extractJson(text));
  }
}

function describe(answer: Exclude<CentralAnswer<unknown>, { kind: 'accepted' }>): string {
  if (answer.kind !== 'refused') return answer.error ?? 'Erro desconhecido do servidor de IA';
  return `Erro do servidor (${answer.status})${answer.error ? `: ${answer.error}` : ''}`;
}

/** A dish as the model has read it. Missing or wrong fields get a default, which staff can see and correct. */
const itemOfModel = z.object({
  name: z.string().catch(''),
  description: z.string().nullish().catch(null),
  price: z.union([z.number().min(0), z.string().transform(readWrittenMoney)]).catch(0),
  categoryName: z.string().min(1).catch('Outros'),
  needsPreparation: z.boolean().optional().catch(undefined),
});

/** Reads the dishes in the model's answer. It is a list, or a single object if the model has found only one dish. */
function readMenuItems(answer: unknown): MenuImportItem[] {
  return [answer].flat().flatMap((item) => itemOfModel.safeParse(item).data ?? []);
}

export const menuImportService = new MenuImportService();
