import type { OrderDraft } from '@shared/channels/ai';
import type { CustomerAddress } from '@shared/channels/customers';
import { ADDRESS_KEY, deliveryAddress, parseAddresses } from '@shared/utils/addresses';
import { identityText, withEntries } from '@shared/utils/changes';

export function destinationOf(fromChat: Place, known: CustomerAddress[]): OrderDraft['address'] {
  // Each address from the chat is added to the customer's addresses. If one is missing, staff have removed it.
  const isRemovedByStaff = Boolean(fromChat?.street) && !known.some((address) => isSamePlace(address, fromChat));
  const address = (isRemovedByStaff ? undefined : fromChat) ?? deliveryAddress(known);
  if (!address) return null;
  const { street, number, neighborhood, complement = '', city = '', zip = '' } = address;
  return { street, number, neighborhood, complement, city, zip };
}

export type Place = CustomerAddress | null | undefined;

export const isSamePlace = (one: Place, other: Place): boolean =>
  identityText(ADDRESS_KEY, one ?? {}) === identityText(ADDRESS_KEY, other ?? {});

export function changeAddresses(stored: string, changed: string): string {
  const addresses = parseAddresses(changed);
  return JSON.stringify(withEntries(clearOldDefault(addresses, stored), addresses, ADDRESS_KEY));
}

/** Adds the given addresses in front of the stored ones. A stored address of the same place is replaced. */
export function addAddresses(stored: string, given: string): string {
  const added = parseAddresses(given);
  const others = clearOldDefault(added, stored).filter(
    (known) => !added.some((address) => isSamePlace(address, known)),
  );
  return JSON.stringify([...added, ...others]);
}

function clearOldDefault(given: CustomerAddress[], stored: string): CustomerAddress[] {
  const takesOver = given.some((address) => address.default);
  return parseAddresses(stored).map((address) => (takesOver ? { ...address, default: false } : address));
}
