import type { CustomerAddress } from '../channels/customers';
import { parseJson, recordsOf } from './json';

/** A customer's stored list; text that isn't one is an empty list. */
export const parseAddresses = (stored: string | null | undefined): CustomerAddress[] => recordsOf(parseJson(stored));

/** Two addresses that agree in these are one door. */
export const DOOR = ['street', 'number', 'complement', 'neighborhood'] as const;

/** Where the courier goes: the address marked for it, else the first. */
export const deliveryAddress = (addresses: CustomerAddress[]): CustomerAddress | undefined =>
  addresses.find((address) => address.default) ?? addresses[0];
