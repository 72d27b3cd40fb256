/*
 * Runs `PostalCodes` with a simulated `fetch`, so nothing goes over the network. `directories`
 * answers for both services and records the requested paths, which lets the tests check the
 * address as well as which services were asked, and in what order.
 */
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
    // The status makes the reply realistic, but `PostalCodes` reads only the body.
    return Response.json(reply, { status: 'message' in reply ? 404 : 200 });
  });
  return { codes, asked };
}

const paulista = { logradouro: 'Avenida Paulista', bairro: 'Bela Vista', localidade: 'São Paulo', uf: 'SP' };
const found = { street: 'Avenida Paulista', neighborhood: 'Bela Vista', city: 'São Paulo', state: 'SP' };
/**
 * It has no `street`, so it doesn't fit the schema for the second service and counts as an unknown
 * code.
 */
const unknown = { message: 'Todos os serviços de CEP retornaram erro.' };

// Each row has a name, the replies, the expected address and the number of requests. In the last
// row the first service has answered that it doesn't know the code, so the result is null although
// the second one fails.
test.each([
  ['the first one knows the street', { viaCep: paulista }, found, 1],
  [
    'the first one only knows the town',
    { viaCep: { logradouro: '', localidade: 'Zarnópolis', uf: 'MG' } },
    { street: '', neighborhood: '', city: 'Zarnópolis', state: 'MG' },
    1,
  ],
  [
    'only the second one knows the address',
    { viaCep: { erro: 'true' }, brasilApi: { ...found, cep: '01310100' } },
    found,
    2,
  ],
  ['the first one is down', { brasilApi: found }, found, 2],
  ['neither knows the address', { viaCep: { erro: true }, brasilApi: unknown }, null, 2],
  ['the first one doesn’t know the address, and the second is down', { viaCep: { erro: true } }, null, 2],
])(
  'an address is looked up at a second online service only if the first service doesn’t find it: %s',
  async (_case, replies, address, questions) => {
    const { codes, asked } = directories(replies);
    expect(await codes.find('01310100')).toEqual(address);
    expect(asked).toEqual(['/ws/01310100/json/', '/api/cep/v2/01310100'].slice(0, questions));
  },
);

test('looking up a postal code fails if neither of the two online services responds', async () => {
  await expect(directories({}).codes.find('01310100')).rejects.toThrow('não responderam');
});

test('an invalid postal code is refused without asking an address service on the internet', async () => {
  const { codes, asked } = directories({});
  // 1310100 is what remains of 01310100 when it is treated as a number. '../../x' would change the
  // path of the request's URL.
  for (const given of ['../../x', '1234567', 1310100, undefined])
    await expect(codes.find(given)).rejects.toThrow('8 dígitos');
  expect(asked).toEqual([]);
});
