import { expect, test } from 'vitest';

import { extractJson } from './json-parser';

test.each([
  ['42', 42],
  ['```json\n{"message":"Oi"}\n```', { message: 'Oi' }],
  ['```\n[1]\n``` e ```json\n[2]\n```', [1]], // only the first code block counts
  ['{"message":"Use ```pix```"}', { message: 'Use ```pix```' }], // these backticks are inside a text
  ['```JSON\n{"a":1}\n```', { a: 1 }], // the label in capitals isn't part of the JSON
  ['Claro! {"a":1} Mais alguma coisa?', { a: 1 }],
  ['```json\n{"a":1}', { a: 1 }], // the end of the code block is missing
  ['{"items":[{"name":"Pizza"}', { items: [{ name: 'Pizza' }] }], // the closing brackets are missing
])('JSON is read from an AI’s reply even if text surrounds it or its last brackets are missing: %j', (reply, value) => {
  expect(extractJson(reply)).toEqual(value);
});

test.each([
  ['', 'Resposta da IA vazia.'],
  ['  ', 'Falha no parse do JSON da IA: '],
  ['{"message":"Oi, tudo', 'Falha no parse do JSON da IA: '], // the reply ends inside a text, which can't be repaired
  ['{"a":1} {"b":2}', 'Falha no parse do JSON da IA: '],
])('an AI’s reply is refused if its JSON is missing or invalid: %j causes the error "%s"', (reply, message) => {
  expect(() => extractJson(reply)).toThrow(message);
});
