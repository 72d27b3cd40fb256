import { expect, test } from 'vitest';

import { PostalCodes } from './postal-codes';

/** Simulates the two directories of postal codes. A directory for which no response is given can't be reached. */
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
  ['a postal code that the first directory knows needs no second one', { viaCep: paulista }, found, 1],
  [
    'a postal code of a whole town has no street',
    { viaCep: { logradouro: '', localidade: 'Zarnópolis', uf: 'MG' } },
    { street: '', neighborhood: '', city: 'Zarnópolis', state: 'MG' },
    1,
  ],
  [
    'a postal code that only the second directory knows is found there',
    { viaCep: { erro: 'true' }, brasilApi: { ...found, cep: '01310100' } },
    found,
    2,
  ],
  ['if the first directory is down, the second one is asked', { brasilApi: found }, found, 2],
  ['a postal code that neither directory knows gives null', { viaCep: { erro: true }, brasilApi: unknown }, null, 2],
  [
    'a postal code that one directory doesn’t know gives null if the other is down',
    { viaCep: { erro: true } },
    null,
    2,
  ],
])('an address is looked up in two directories of postal codes: %s', async (_case, replies, address, questions) => {
  const { codes, asked } = directories(replies);
  expect(await codes.find('01310100')).toEqual(address);
  expect(asked).toEqual(['/ws/01310100/json/', '/api/cep/v2/01310100'].slice(0, questions));
});

test('looking up a postal code fails if neither directory responds, and an invalid code is refused without a request', async () => {
  const { codes, asked } = directories({});
  await expect(codes.find('01310100')).rejects.toThrow('não responderam');
  asked.length = 0;
  for (const given of ['../../x', '1234567', 1310100, undefined])
    await expect(codes.find(given)).rejects.toThrow('8 dígitos');
  expect(asked).toEqual([]);
});
