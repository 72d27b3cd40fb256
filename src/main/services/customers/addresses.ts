import type { OrderDraft } from '@shared/channels/ai';
import type { CustomerAddress } from '@shared/channels/customers';
import { deliveryAddress, DOOR, parseAddresses } from '@shared/utils/addresses';
import { nameIn, withChanges } from '@shared/utils/changes';

/** Where the chat's order goes: not to an address that staff have taken off the customer's since. */
export function destinationOf(said: Place, known: CustomerAddress[]): OrderDraft['address'] {
  const isGone = Boolean(said?.street) && !known.some((address) => isSamePlace(address, said));
  const address = (isGone ? undefined : said) ?? deliveryAddress(known);
  if (!address) return null;
  const { street, number, neighborhood, complement = '', city = '', zip = '' } = address;
  return { street, number, neighborhood, complement, city, zip };
}

export type Place = CustomerAddress | null | undefined;

export const isSamePlace = (one: Place, other: Place): boolean => nameIn(DOOR, one ?? {}) === nameIn(DOOR, other ?? {});

/** The other addresses stay; where the courier goes from now on, they don't go to any other. */
export function changeAddresses(stored: string, changed: string): string {
  const changes = parseAddresses(changed);
  const takesOver = changes.some((address) => address.default);
  const known = parseAddresses(stored).map((address) => (takesOver ? { ...address, default: false } : address));
  return JSON.stringify(withChanges({ addresses: known }, { addresses: changes }).addresses);
}
