import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { conversations } from '@shared/db/schema';
import { dialledDigits } from '@shared/utils/search';
import { and, desc, eq, isNotNull } from 'drizzle-orm';

import { customerService } from '../customer.service';
import { loggerService } from '../logger.service';
import { whatsappService } from './whatsapp.service';

/** True for the address of one person. Groups, channels, broadcasts and status updates have other endings. */
export const isPerson = (address: string): boolean => /@(s\.whatsapp\.net|lid|c\.us)$/.test(address);

/**
 * Returns the number at the start of a WhatsApp address, without the device number: "5511987654321:12@s.whatsapp.net"
 * gives "5511987654321".
 */
export const digitsOf = (address: string): string => address.replace(/[@:].*$/, '').replace(/\D/g, '');

/** Returns a phone number's digits with the country code. A number without one is Brazilian: it gets the code 55. */
function internationalForm(phone: string): string {
  const digits = dialledDigits(phone).replace(/\D/g, '');
  const isNational = !/^\s*\+(?!55)/.test(phone) && (digits.length === 10 || digits.length === 11);
  return isNational ? `55${digits}` : digits;
}

/** A cache of WhatsApp addresses by phone number, so that WhatsApp is asked only once for each number. */
const found = new Map<string, string>();

/**
 * Returns the WhatsApp address for a phone number: the one the customer last wrote from, or else the one WhatsApp
 * gives.
 */
export async function addressFor(phone: string): Promise<string> {
  if (phone.includes('@')) return phone;
  const written = lastAddressOf(phone);
  if (written) return written;
  const digits = internationalForm(phone);
  if (!digits) throw new Refusal('Telefone inválido');
  const isCodeOfHiddenNumber = digits.length >= 15 || /^(19|20)/.test(digits);
  if (isCodeOfHiddenNumber) return `${digits}@lid`;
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
