import type { CustomerAddress } from '../channels/customers';
import { parseJson, recordsOf } from './json';

/** Reads the column `addresses` of a customer. Returns an empty list if it can't be read. */
export const parseAddresses = (stored: string | null | undefined): CustomerAddress[] => recordsOf(parseJson(stored));

/** The fields that identify an address. If they are equal, two addresses are the same place. */
export const ADDRESS_KEY = ['street', 'number', 'complement', 'neighborhood'] as const;

export const deliveryAddress = (addresses: CustomerAddress[]): CustomerAddress | undefined =>
  addresses.find((address) => address.default) ?? addresses[0];
