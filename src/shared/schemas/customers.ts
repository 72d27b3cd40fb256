import { z } from 'zod';

import { flag, jsonList, recordId, text, time, wholeNumber } from './fields';

/**
 * What a caller may write of a customer; what is left out stays as it is. Blocking is a request of its own, for
 * managers.
 */
const customerFields = z.object({
  name: text('Nome').optional(),
  phone: text('Telefone').regex(/\S/, 'Informe o telefone').optional(),
  /** Emptied by whoever typed it by mistake. */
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
  /** Part of the name or of the phone. */
  search: text('Busca').optional(),
  vip: flag('VIP').optional(),
  blocked: flag('Bloqueado').optional(),
  /** 1 is January. */
  birthdayMonth: wholeNumber('Mês').optional(),
  page: wholeNumber('Página').min(1, 'Página: deve ser pelo menos 1').default(1),
  limit: wholeNumber('Limite').min(1, 'Limite: deve ser pelo menos 1').default(20),
});

export type NewCustomer = z.input<typeof newCustomer>;
export type CustomerChange = z.input<typeof customerChange>;
export type CustomerBlock = z.input<typeof customerBlock>;
export type CustomerListFilters = z.input<typeof customerFilters>;
