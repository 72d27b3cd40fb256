import { readdirSync, readFileSync, statSync, truncateSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { logsFolder } from '../services/logging/log-files';
import { IFoodLogger } from './ifood-logger';

test('a request to iFood is logged in full, but without secrets', () => {
  const long = 'x'.repeat(6000);
  IFoodLogger.logInteraction({
    type: 'ORDER_CONFIRM',
    method: 'POST',
    url: 'https://loja.example/confirm?access_token=abc',
    status: 202,
    duration: 315,
    body: { headers: { Authorization: 'Bearer abc' }, long },
    response: '{"ok":true}',
  });
  IFoodLogger.logInteraction({ type: 'STEP', method: 'INTERNAL', url: 'n/a', body: 'Empty (Confirm Action)' });

  const rule = '='.repeat(80);
  const text = readFileSync(join(logsFolder, 'ifood-interactions.log'), 'utf8');
  expect(text.replace(/TIMESTAMP: \d\d\/\d\d\/\d{4}, \d\d:\d\d:\d\d/g, 'TIMESTAMP')).toBe(`${rule}
TIMESTAMP
TIPO: ORDER_CONFIRM
REQUISIÇÃO: [POST] https://loja.example/confirm?access_token=[REDACTED]
STATUS: 202 (315ms)
${rule}

>>> JSON ENVIADO (BODY):
{
  "headers": {
    "Authorization": "[REDACTED]"
  },
  "long": "${long}"
}

<<< JSON RECEBIDO (RESPOSTA):
{"ok":true}

${rule}



${rule}
TIMESTAMP
TIPO: STEP
REQUISIÇÃO: [INTERNAL] n/a
STATUS: N/A (?)
${rule}

>>> JSON ENVIADO (BODY):
Empty (Confirm Action)

<<< JSON RECEBIDO (RESPOSTA):
Nenhuma resposta recebida

${rule}



`);
});

test('when the iFood log gets too large, a new file is started, and only one older file is kept', () => {
  const file = join(logsFolder, 'ifood-interactions.log');
  const size = () => statSync(file).size;
  const log = () => IFoodLogger.logInteraction({ type: 'STEP', method: 'INTERNAL', url: 'n/a' });
  log();
  for (let year = 0; year < 3; year++) {
    truncateSync(file, 60_000_000);
    log();
    expect(size()).toBeLessThan(1000);
  }
  expect(readdirSync(logsFolder).filter((name) => name.startsWith('ifood'))).toHaveLength(2);
});
