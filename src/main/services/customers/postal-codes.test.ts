import { expect, test } from 'vitest';

import { PostalCodes } from './postal-codes';

/** The two directories with fixed responses. One without a response can't be reached. */
function directories({ viaCep, brasilApi }: { viaCep?: object; brasilApi?: object }) {
  const asked: string[] = [];
  const codes = new PostalCodes(async (url) => {
    const { hostname, pathname } = new URL(url as string);
    asked.push(pathname);
    const reply = hostname.includes('viacep') ? viaCep : brasilApi;
    if (!reply) throw new TypeError('fetch failed');
    return Response.json(reply, { status: 'message' in reply ? 404 : 200 });
  });
  return { codes, asked };
}

const paulista = { logradouro: 'Avenida Paulista', bairro: 'Bela Vista', localidade: 'São Paulo', uf: 'SP' };
const found = { street: 'Avenida Paulista', neighborhood: 'Bela Vista', city: 'São Paulo', state: 'SP' };
const unknown = { message: 'Todos os serviços de CEP retornaram erro.' };

test.each([
  ['the first directory is enough', { viaCep: paulista }, found, 1],
  [
    'one code for a whole town',
    { viaCep: { logradouro: '', localidade: 'Zarnópolis', uf: 'MG' } },
    { street: '', neighborhood: '', city: 'Zarnópolis', state: 'MG' },
    1,
  ],
  ['the second one knows it', { viaCep: { erro: 'true' }, brasilApi: { ...found, cep: '01310100' } }, found, 2],
  ['the first one is down', { brasilApi: found }, found, 2],
  ['neither knows it', { viaCep: { erro: true }, brasilApi: unknown }, null, 2],
  ['one doesn’t know it, the other is down', { viaCep: { erro: true } }, null, 2],
])('%s', async (_case, replies, address, questions) => {
  const { codes, asked } = directories(replies);
  expect(await codes.find('01310100')).toEqual(address);
  expect(asked).toEqual(['/ws/01310100/json/', '/api/cep/v2/01310100'].slice(0, questions));
});

test('says that nobody could be asked, and asks nobody about what is no postal code', async () => {
  const { codes, asked } = directories({});
  await expect(codes.find('01310100')).rejects.toThrow('não responderam');
  asked.length = 0;
  for (const given of ['../../x', '1234567', 1310100, undefined])
    await expect(codes.find(given)).rejects.toThrow('8 dígitos');
  expect(asked).toEqual([]);
});
