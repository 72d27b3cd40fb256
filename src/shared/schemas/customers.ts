import { z } from 'zod';

import { flag, jsonList, recordId, text, time, wholeNumber } from './fields';

/**
 * The fields that a request may set when it adds or changes a customer. `blocked` isn't among them, because only
 * managers may block a customer.
 */
const customerFields = z.object({
  name: text('Nome').optional(),
  phone: text('Telefone').regex(/\S/, 'Informe o telefone').optional(),
  /** A date, such as "1990-12-25", or an empty text, if staff have deleted the date. */
  birthday: z
    .union([z.literal(''), z.iso.date('Data de nascimento inválida')], 'Data de nascimento inválida')
    .nullish(),
  addresses: jsonList('Endereços').optional(),
  notes: text('Notas').nullish(),
  tags: jsonList('Etiquetas').optional(),
  vip: flag('VIP').optional(),
  createdAt: time('Criado em').optional(),
  updatedAt: time('Atualizado em').optional(),
});

export const newCustomer = customerFields.required({ phone: true });
export const customerChange = customerFields.extend({ id: recordId });
export const customerBlock = z.object({ id: recordId, reason: text('Motivo do bloqueio') });

export const customerFilters = z.object({
  /** A part of the customer's name or phone number. */
  search: text('Busca').optional(),
  vip: flag('VIP').optional(),
  blocked: flag('Bloqueado').optional(),
  /** Lists only customers whose birthday is in the given month, from 1 for January to 12 for December. */
  birthdayMonth: wholeNumber('Mês').optional(),
  page: wholeNumber('Página').min(1, 'Página: deve ser pelo menos 1').default(1),
  limit: wholeNumber('Limite').min(1, 'Limite: deve ser pelo menos 1').default(20),
});

export type NewCustomer = z.input<typeof newCustomer>;
export type CustomerChange = z.input<typeof customerChange>;
export type CustomerBlock = z.input<typeof customerBlock>;
export type CustomerListFilters = z.input<typeof customerFilters>;
