import type { CustomerAddress } from '../channels/customers';

/** A customer's stored list; text that isn't one is an empty list. */
export function parseAddresses(stored: string | null | undefined): CustomerAddress[] {
  try {
    const addresses: unknown = JSON.parse(stored || '[]');
    return Array.isArray(addresses) ? addresses.filter((address) => typeof address === 'object' && address) : [];
  } catch {
    return [];
  }
}

/** Where the courier goes: the address marked for it, else the first. */
export const deliveryAddress = (addresses: CustomerAddress[]): CustomerAddress | undefined =>
  addresses.find((address) => address.default) ?? addresses[0];
