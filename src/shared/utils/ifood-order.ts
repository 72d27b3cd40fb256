import { parseJson, recordsOf } from './json';

/** The order number that iFood shows to customers and couriers. ZarnFood stores it in the order's notes. */
export const ifoodNumber = (notes: string | null): string | undefined => /\[IFOOD #([^\]]+)\]/.exec(notes ?? '')?.[1];

const PLATFORM_NUMBER = /^\[((?:IFOOD|99FOOD) #[^\]]+)\]\s*/;

/**
 * The marketplace's name and its order number, such as "IFOOD #1234" or "99FOOD #12". ZarnFood stores them at the
 * beginning of the order's notes.
 */
export const platformNumber = (notes: string | null): string | undefined => PLATFORM_NUMBER.exec(notes ?? '')?.[1];

/** The order's notes without the marketplace's number, so only what customers and staff have written. */
export const withoutPlatformNumber = (notes: string | null): string => (notes ?? '').replace(PLATFORM_NUMBER, '');

export interface Sponsorship {
  /** Who pays this part of the discount: "MERCHANT" is the restaurant, "IFOOD" is iFood. Other names are possible. */
  name: string;
  value: number;
}

/** For each discount with known payers, returns who pays which part of it. */
export function sponsorshipsOf(benefitsDetails: string | null): Sponsorship[][] {
  return recordsOf(parseJson(benefitsDetails))
    .map(({ sponsorshipValues }) =>
      recordsOf(sponsorshipValues)
        .map(({ name, value }) => ({ name: String(name), value: Number(value) }))
        .filter(({ value }) => value > 0),
    )
    .filter((sponsorships) => sponsorships.length > 0);
}
