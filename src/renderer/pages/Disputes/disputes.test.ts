import type { Dispute, DisputeEvent } from '@shared/channels/disputes';
import { expect, test } from 'vitest';

import { filterDisputes } from './dispute-lists';
import { readEntry } from './history-entry';

const now = new Date('2026-12-25T20:00:00Z');
const dispute = (fields: Partial<Dispute>) => ({ orderId: 'a1b2c3d4-99', status: 'PENDING', ...fields }) as Dispute;

test.each([
  ['PENDING', '2026-12-25T19:59:00Z', 'active'], // the deadline has passed, but iFood hasn't sent the result yet
  ['ALTERNATIVE_PROPOSED', null, 'active'],
  ['ALTERNATIVE_REPLIED', '2026-12-25T20:01:00Z', 'active'],
  ['ALTERNATIVE_REPLIED', '2026-12-25T19:59:00Z', 'history'],
  ['UNKNOWN', null, 'history'],
] as const)(
  'a dispute is listed either as active or in the history, by status and deadline: at 20:00, status %s, deadline %s, list %s',
  (status, expiresAt, list) => {
    const disputes = [dispute({ status, expiresAt })];
    expect(filterDisputes(disputes, { search: '', isHistory: list === 'history' }, now)).toHaveLength(1);
    expect(filterDisputes(disputes, { search: '', isHistory: list !== 'history' }, now)).toHaveLength(0);
  },
);

const coldPizza = dispute({
  order: { id: 12, externalCustomerName: 'José' } as Dispute['order'],
  message: 'Pizza fria',
});

test.each(['#12', 'b2c3', 'jose', 'fria'])(
  'a dispute can be found by order number, marketplace id, customer or message: "%s"',
  (search) => {
    expect(filterDisputes([coldPizza], { search, isHistory: false }, now)).toEqual([coldPizza]);
  },
);

test('searching the disputes for "#1 2", with a space, doesn’t find the dispute about order 12', () => {
  expect(filterDisputes([coldPizza], { search: '#1 2', isHistory: false }, now)).toEqual([]);
});

const REFUND = { type: 'REFUND', metadata: { amount: { value: '1250', currency: 'BRL' } } };
const TIME = {
  type: 'ADDITIONAL_TIME',
  metadata: { additionalTimeInMinutes: 20, additionalTimeReason: 'HIGH_STORE_DEMAND' },
};

test.each([
  [
    'no message, so a fixed text is shown',
    { source: 'IFOOD', message: 'null' },
    {},
    { text: 'Ação automática ou sem mensagem detalhada.' },
  ],
  [
    'a proposal in JSON',
    { source: 'MERCHANT', message: JSON.stringify(TIME) },
    {},
    { text: 'Proposta de +20 min: Alta Demanda na Loja', who: 'restaurant' },
  ],
  [
    'a proposed refund with its amount',
    { source: 'MERCHANT', status: 'ALTERNATIVE_PROPOSED', message: 'Propôs' },
    { body: REFUND },
    { offer: expect.stringMatching(/^Valor: R\$\s12,50$/) },
  ],
  [
    'the code of a reason',
    { source: 'MERCHANT', status: 'ALTERNATIVE_PROPOSED', message: 'Propôs +20 min: HIGH_STORE_DEMAND' },
    { body: TIME },
    { text: 'Propôs +20 min: Alta Demanda na Loja', offer: undefined },
  ],
  [
    'except invalid JSON, which is shown unchanged',
    { source: 'IFOOD', message: '{quebrado' },
    { selectedDisputeAlternative: { type: 'BENEFIT' }, metadata: { item: { evidence: { url: 'foto' } } } },
    { text: '{quebrado', offer: 'Tipo: BENEFIT', pictures: ['foto'] },
  ],
])(
  'the history of a dispute describes each event in Portuguese instead of showing its raw JSON and codes: %s',
  (_case, entry, metadata, shown) => {
    expect(readEntry({ ...entry, metadata: JSON.stringify(metadata) } as DisputeEvent)).toMatchObject(shown);
  },
);
