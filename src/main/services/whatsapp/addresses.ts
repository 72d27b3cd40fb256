import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { conversations } from '@shared/db/schema';
import { dialledDigits } from '@shared/utils/search';
import { and, desc, eq, isNotNull } from 'drizzle-orm';

import { customerService } from '../customer.service';
import { loggerService } from '../logger.service';
import { whatsappService } from './whatsapp.service';

/** Broadcasts, groups, channels and the status are nobody who orders. */
export const isPerson = (address: string): boolean => /@(s\.whatsapp\.net|lid|c\.us)$/.test(address);

/** "5511987654321" of "5511987654321:12@s.whatsapp.net". */
export const digitsOf = (address: string): string => address.replace(/[@:].*$/, '').replace(/\D/g, '');

/** A phone as it is dialled from abroad: ten or eleven digits are a Brazilian number without its country. */
function internationalForm(phone: string): string {
  const digits = dialledDigits(phone).replace(/\D/g, '');
  const isNational = !/^\s*\+(?!55)/.test(phone) && (digits.length === 10 || digits.length === 11);
  return isNational ? `55${digits}` : digits;
}

const found = new Map<string, string>();

/** Where a message to a phone goes: to the address from which its customer last wrote, else to the number's own. */
export async function addressFor(phone: string): Promise<string> {
  if (phone.includes('@')) return phone;
  const written = lastAddressOf(phone);
  if (written) return written;
  const digits = internationalForm(phone);
  if (!digits) throw new Refusal('Telefone inválido');
  // What is too long for a phone, or begins as none here does, is a code that stands for one.
  if (digits.length >= 15 || /^(19|20)/.test(digits)) return `${digits}@lid`;
  const address = found.get(digits) ?? (await askForAddress(digits));
  found.set(digits, address);
  return address;
}

function lastAddressOf(phone: string): string | null | undefined {
  const customer = customerService.findByPhone(phone);
  if (!customer) return undefined;
  return db
    .select({ address: conversations.externalId })
    .from(conversations)
    .where(
      and(
        eq(conversations.customerId, customer.id),
        eq(conversations.provider, 'whatsapp'),
        isNotNull(conversations.externalId),
      ),
    )
    .orderBy(desc(conversations.id))
    .limit(1)
    .get()?.address;
}

async function askForAddress(digits: string): Promise<string> {
  const address = await whatsappService.findAddress(digits).catch((error: unknown) => {
    if (error instanceof Refusal) throw error;
    loggerService.warn('ZarnZap', `O endereço de ${digits} não pôde ser consultado`, error);
    return `${digits}@s.whatsapp.net`;
  });
  if (!address) throw new Refusal('Este número não tem WhatsApp.');
  return address;
}
