import type { OrderDraft } from '@shared/channels/ai';
import type { CustomerAddress } from '@shared/channels/customers';
import { ADDRESS_KEY, deliveryAddress, parseAddresses } from '@shared/utils/addresses';
import { identityText, withEntries } from '@shared/utils/changes';

/** Where the chat's order goes: not to an address that staff have taken off the customer's since. */
export function destinationOf(said: Place, known: CustomerAddress[]): OrderDraft['address'] {
  const isGone = Boolean(said?.street) && !known.some((address) => isSamePlace(address, said));
  const address = (isGone ? undefined : said) ?? deliveryAddress(known);
  if (!address) return null;
  const { street, number, neighborhood, complement = '', city = '', zip = '' } = address;
  return { street, number, neighborhood, complement, city, zip };
}

export type Place = CustomerAddress | null | undefined;

export const isSamePlace = (one: Place, other: Place): boolean =>
  identityText(ADDRESS_KEY, one ?? {}) === identityText(ADDRESS_KEY, other ?? {});

/** The other addresses stay. */
export function changeAddresses(stored: string, changed: string): string {
  const addresses = parseAddresses(changed);
  return JSON.stringify(withEntries(clearOldDefault(addresses, stored), addresses, ADDRESS_KEY));
}

/** The given ones come first. */
export function addAddresses(stored: string, given: string): string {
  const added = parseAddresses(given);
  const others = clearOldDefault(added, stored).filter(
    (known) => !added.some((address) => isSamePlace(address, known)),
  );
  return JSON.stringify([...added, ...others]);
}

/** Where the courier goes from now on, they don't go to any other. */
function clearOldDefault(given: CustomerAddress[], stored: string): CustomerAddress[] {
  const takesOver = given.some((address) => address.default);
  return parseAddresses(stored).map((address) => (takesOver ? { ...address, default: false } : address));
}
