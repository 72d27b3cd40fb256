import { db } from '@main/db';
import {
  conversations,
  customers,
  messages,
  productExtraGroups,
  extraGroupItems,
  productExtras,
} from '@shared/db/schema';
import type { OpeningHours } from '@shared/types/opening-hours';
import { openForSales } from '@tests/support/selling';
import { expect, test } from 'vitest';

import { restaurantService } from '../restaurant.service';
import { buildContext } from './context-builder';
import { isOpenAt, scheduleText } from './opening-hours';
import { buildContextData } from './prompt-builder';
import { paymentCodeOf } from './reply';

test('the AI model is told all dishes and options on sale, the delivery fee and the opening hours', async () => {
  const { addProduct } = await openForSales();
  const { id: productId } = addProduct({ name: 'X-Salada', price: 24.9, description: 'Pão, carne e alface' });
  addProduct({ name: 'Suco', price: 9, description: 'Suco' });
  addProduct({ name: 'Sushi', available: false });
  const group = { productId, name: 'Molhos', maxSelections: 2 };
  const { id: groupId } = db.insert(productExtraGroups).values(group).returning().get();
  db.insert(extraGroupItems)
    .values([
      { groupId, name: 'Barbecue' },
      { groupId, name: 'Mel', price: 1.5 },
      { groupId, name: 'Alho', available: false },
    ])
    .run();
  db.insert(productExtras).values({ productId, name: 'Bacon', price: 4, maxQuantity: 3 }).run();
  restaurantService.update({ deliveryFee: 6.5, minOrderValue: 20 });

  const data = buildContextData(buildContext());
  expect(data.menu).toBe(`CARDÁPIO:

[Cardápio]
X-Salada R$24.90 #1 (Pão, carne e alface)
 ↳Molhos(máx2): Barbecue, Mel +R$1.50
 ↳Adicionais: Bacon +R$4.00 x3
Suco R$9.00 #2
`);
  expect(data).toMatchObject({
    customerName: 'Desconhecido',
    isFirstContact: 'true',
    deliveryInfo: 'Delivery: Sim, taxa R$6.50, mín R$20.00',
    openingHoursSchedule: 'Seg-Sex: 11:00-22:00 | Sab,Dom: 11:00-23:00',
  });
});

test('the AI model gets a shortened chat history, without status messages and repeated answers', async () => {
  await openForSales();
  const customerId = db.insert(customers).values({ phone: '1', name: 'Bia' }).returning().get().id;
  const conversationId = db.insert(conversations).values({ customerId }).returning().get().id;
  const say = (direction: 'in' | 'out', content: string, sentBy: 'bot' | 'human' | 'system' = 'bot') =>
    db.insert(messages).values({ conversationId, direction, content, sentBy }).run();
  say('in', 'Oi', 'human');
  say('out', 'Olá!');
  say('out', 'Olá!');
  say('out', 'Seu pedido saiu', 'system');
  say('out', 'a'.repeat(301));
  db.insert(messages).values({ conversationId, direction: 'in', content: 'E aí?', awaitsAnswer: true }).run();
  expect(buildContext(conversationId).history).toEqual([
    { role: 'user', content: 'Oi' },
    { role: 'assistant', content: 'Olá!' },
    { role: 'assistant', content: `${'a'.repeat(250)}... [resumido]` },
  ]);
});

const day = (open: string, close: string) => ({ open, close, active: true });
const WEEKEND: OpeningHours = { sex: day('18:00', '02:00'), sab: { ...day('11:00', '23:00'), active: false } };

test.each<[string, string, OpeningHours, boolean]>([
  ['closed one minute before it opens on Friday', '2026-12-25T17:59', WEEKEND, false],
  ['open on Friday evening', '2026-12-25T23:00', WEEKEND, true],
  ['closed in the night after Thursday, a closed day', '2026-12-25T01:00', WEEKEND, false],
  ['open one minute before it closes in the night after Friday', '2026-12-26T01:59', WEEKEND, true],
  ['closed on Saturday, which is switched off', '2026-12-26T12:00', WEEKEND, false],
  ['open all day if it opens and closes at the same time', '2026-12-25T03:00', { sex: day('00:00', '00:00') }, true],
  ['open if no opening hours are set', '2026-12-25T03:00', {}, true],
])(
  'the restaurant counts as open only during its opening hours, or always if none are set: %s',
  (_, time, hours, isOpen) => {
    expect(isOpenAt(hours, new Date(time))).toBe(isOpen);
  },
);

test('the schedule text for the AI attendant joins consecutive days with the same opening hours, such as "Qui-Dom: Fechado"', () => {
  const hours = { seg: day('11:00', '15:00'), qua: day('11:00', '15:00') };
  expect(scheduleText(hours)).toBe('Seg: 11:00-15:00 | Ter: Fechado | Qua: 11:00-15:00 | Qui-Dom: Fechado');
});

test.each([
  ['Dinheiro', 'cash'],
  ['no PIX', 'pix'],
  ['Cartão de Débito', 'debit'],
  ['cartao', 'credit'],
  ['credit', 'credit'],
  ['Fiado', 'Fiado'],
])('the payment method that a customer calls "%s" gets the code "%s"', (words, code) => {
  expect(paymentCodeOf(words)).toBe(code);
});
