import { appendFileSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { expect, test } from 'vitest';

import { LogFormatterDaemon } from './log-formatter';

function openDay(firstLines = '') {
  const folder = mkdtempSync(join(userDataFolder, 'zarnfood-logs-'));
  const [dayLog, readableLog] = [join(folder, 'dia.log'), join(folder, 'dia-legivel.log')];
  writeFileSync(dayLog, firstLines);
  return {
    dayLog,
    readableLog,
    log: (...entries: object[]) =>
      appendFileSync(dayLog, entries.map((entry) => `${JSON.stringify(entry)}\n`).join('')),
    readable: () => readFileSync(readableLog, 'utf8'),
  };
}

test('each JSON entry of the day log becomes a readable block in Portuguese', () => {
  const { dayLog, readableLog, log, readable } = openDay('isto não é JSON\n');
  const time = new Date(2026, 11, 25, 14, 7, 9, 42).toISOString();
  log(
    { level: 30, time, env: 'x', version: '1', source: 'console', msg: '[Main] Banco de dados pronto.' },
    { level: 50, time, module: 'Pedidos', type: 'HTTP_ERROR', error: { code: 5, fatal: false }, msg: '' },
    { level: 45, retrying: true, phone: null, list: '[1, 2]', text: '[1] item', attempt: 2 },
  );
  new LogFormatterDaemon(dayLog, readableLog).processNewLogs();
  expect(readable()).toBe(`isto não é JSON
┌─ 14:07:09.042 │ ✓ INFORMAÇÃO
│ Módulo: Sistema
│ Mensagem: [Main] Banco de dados pronto.
└─
┌─ 14:07:09.042 │ ❌ ERRO
│ Módulo: Pedidos [HTTP_ERROR]
│ Detalhes:
│   • Erro: 
│     {
│       "code": 5,
│       "fatal": false
│     }
└─
┌─ ??:??:?? │ ❓ DESCONHECIDO
│ Módulo: Sistema
│ Detalhes:
│   • Retrying: Sim
│   • Telefone: (vazio)
│   • List: 
│     [1, 2]
│   • Text: [1] item
│   • Tentativa: 2
└─
`);
});

test('each entry of the day log is written to the readable log exactly once, even after a restart', () => {
  const { dayLog, readableLog, log, readable } = openDay();
  const firstRun = new LogFormatterDaemon(dayLog, readableLog);
  const long = 'ção'.repeat(300_000); // too long for one pass, which ends in the middle of a UTF-8 character
  log({ msg: 'primeira' }, { msg: long }, { msg: 'segunda' });
  for (let pass = 0; pass < 5; pass++) firstRun.processNewLogs();
  const messages = () => [...readable().matchAll(/Mensagem: (.*)/g)].map(([, message]) => message);
  expect(messages()).toEqual(['primeira', long, 'segunda']);

  const secondRun = new LogFormatterDaemon(dayLog, readableLog);
  log({ msg: 'terceira' });
  secondRun.processNewLogs();
  secondRun.processNewLogs();
  expect(messages().slice(2)).toEqual(['segunda', 'terceira']);

  writeFileSync(dayLog, '');
  log({ msg: 'quarta' });
  secondRun.processNewLogs();
  expect(messages().slice(3)).toEqual(['terceira', 'quarta']);
});
