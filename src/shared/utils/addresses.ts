import type { CustomerAddress } from '../channels/customers';
import { parseJson, recordsOf } from './json';

/** A customer's stored list; text that isn't one is an empty list. */
export const parseAddresses = (stored: string | null | undefined): CustomerAddress[] => recordsOf(parseJson(stored));

/** Where the courier goes: the address marked for it, else the first. */
export const deliveryAddress = (addresses: CustomerAddress[]): CustomerAddress | undefined =>
  addresses.find((address) => address.default) ?? addresses[0];
