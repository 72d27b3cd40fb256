import { parseJson, recordsOf } from './json';

/** The number that iFood's customers and couriers know, which the import left in the order's notes. */
export const ifoodNumber = (notes: string | null): string | undefined => /\[IFOOD #([^\]]+)\]/.exec(notes ?? '')?.[1];

const PLATFORM_NUMBER = /^\[((?:IFOOD|99FOOD) #[^\]]+)\]\s*/;

/** "IFOOD #1234" or "99FOOD #12", as the import of either left it in the notes. */
export const platformNumber = (notes: string | null): string | undefined => PLATFORM_NUMBER.exec(notes ?? '')?.[1];

/** What people wrote in an order's notes. */
export const withoutPlatformNumber = (notes: string | null): string => (notes ?? '').replace(PLATFORM_NUMBER, '');

export interface Sponsorship {
  /** "MERCHANT", "IFOOD" or whoever else pays. */
  name: string;
  value: number;
}

/** Who pays for an order's promotions, one list for each of them. */
export function sponsorshipsOf(benefitsDetails: string | null): Sponsorship[][] {
  return recordsOf(parseJson(benefitsDetails))
    .map(({ sponsorshipValues }) =>
      recordsOf(sponsorshipValues)
        .map(({ name, value }) => ({ name: String(name), value: Number(value) }))
        .filter(({ value }) => value > 0),
    )
    .filter((sponsorships) => sponsorships.length > 0);
}
