import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { aiMonthlyStats, aiUsageLogs } from '@shared/db/schema';
import { aiRoutes } from '@tests/peers/ai';
import { freshDatabase } from '@tests/support/database';
import { expect, test } from 'vitest';

import { CentralServer } from '../cloud/central-server';
import { MenuImportService } from './menu-import.service';
import { ProductImageService } from './product-image.service';

type Sent = { path: string; body: unknown };

/**
 * Menu services with a fake central server. Its AI responds with `answer`. If that is missing, the response comes from
 * the simulated AI in tests/peers.
 */
function openAi(answer?: { status?: number; body: unknown }) {
  const sent: Sent[] = [];
  const fetch = (url: string | URL | Request, init?: RequestInit) => {
    const { pathname } = new URL(url as string);
    const body = JSON.parse(init?.body as string) as Record<string, unknown>;
    sent.push({ path: pathname, body });
    const { status = 200, body: reply } = answer ?? aiRoutes[pathname]!(body, {});
    return Promise.resolve(Response.json(reply, { status }));
  };
  const server = new CentralServer({ baseUrl: 'http://central', fetch });
  return {
    sent,
    menu: new MenuImportService(server, () => 'token'),
    pictures: new ProductImageService(server, () => 'token'),
  };
}

const photos = [{ imageBase64: 'Zm90bw==', mimeType: 'image/png' }];
const answering = (text: string) => openAi({ body: { success: true, response: { text } } }).menu;

test('the AI turns photos of a menu into dishes, and the tokens that it used are counted', async () => {
  const db = await freshDatabase();
  const { menu, sent } = openAi();
  const items = await menu.analyzeImages(photos);
  await menu.analyzeImages(photos);

  expect(sent[0]).toEqual({
    path: '/api/ai/extract-menu',
    body: { images: [{ base64Data: 'Zm90bw==', mimeType: 'image/png' }] },
  });
  expect(items).toHaveLength(3);
  expect(items[0]).toMatchObject({ categoryName: 'Pizzas', name: 'Margherita', price: 49.9 });
  expect(db.select().from(aiUsageLogs).all()).toMatchObject([{ totalTokens: 1500, model: 'modelo-de-teste' }, {}]);
  expect(db.select().from(aiMonthlyStats).all()).toMatchObject([{ inputTokens: 2400, messagesCount: 2 }]);
});

test.each([
  ['one dish instead of a list', '{"name":"Pudim","price":12,"categoryName":"Doces"}', [{ name: 'Pudim', price: 12 }]],
  [
    'prices as text',
    '[{"name":"A","price":"R$ 1.049,90"},{"name":"B","price":"49.9"}]',
    [{ price: 1049.9 }, { price: 49.9 }],
  ],
  [
    'missing names and prices',
    '[{"name":null,"price":null,"categoryName":""},"?"]',
    [{ name: '', price: 0, categoryName: 'Outros' }],
  ],
])('reading a menu from photos also works if the AI answers with %s', async (_, text, expected) => {
  const items = await answering(text).analyzeImages(photos);
  expect(items).toMatchObject(expected);
});

test.each([
  [{ body: { success: false, error: 'Cota esgotada' } }, 'Cota esgotada', 'Cota esgotada'],
  [{ body: { success: true } }, 'O modelo não retornou uma resposta válida', 'Nenhum dado de imagem'],
  [{ status: 403, body: { error: 'Plano vencido' } }, 'Erro do servidor (403)', 'Plano vencido'],
  [{ status: 502, body: 'Bad gateway' }, 'Erro do servidor (502)', 'Erro do servidor (502)'],
])(
  'AI menu import and AI picture creation fail with an error message if the central server answers %j',
  async (answer, menuError, pictureError) => {
    const { menu, pictures } = openAi(answer);
    await expect(menu.analyzeImages(photos)).rejects.toThrow(`Falha na análise das imagens: ${menuError}`);
    await expect(pictures.generate({ name: 'Pudim' })).rejects.toThrow(pictureError);
  },
);

test('two dishes with the same picture share one file', async () => {
  const { pictures } = openAi();
  const first = await pictures.generate({ name: 'Pudim', description: 'De leite' });
  expect(first).toMatch(/^media:\/\/images\/products\/[0-9a-f]{32}\.jpg$/);
  expect(await pictures.generate({ name: 'Pudim' })).toBe(first);
  expect(readdirSync(join(userDataFolder, 'images/products'))).toHaveLength(1);
});

test('importing a menu or creating a dish’s picture with AI is refused if there is no cloud account', async () => {
  const unreachable = new CentralServer({ baseUrl: 'http://central', fetch: () => Promise.reject(new Error('sent')) });
  const nobody = () => undefined;
  await expect(new MenuImportService(unreachable, nobody).analyzeImages(photos)).rejects.toThrow(
    /^Serviço de IA não autenticado \(Falta JWT\)\./,
  );
  await expect(new ProductImageService(unreachable, nobody).generate({ name: 'Pudim' })).rejects.toThrow(
    /^Serviço de IA não autenticado\./,
  );
});
