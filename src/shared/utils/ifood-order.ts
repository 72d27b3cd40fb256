import { parseJson, recordsOf } from './json';

/** The number that iFood's customers and couriers know, which the import left in the order's notes. */
export const ifoodNumber = (notes: string | null): string | undefined => /\[IFOOD #([^\]]+)\]/.exec(notes ?? '')?.[1];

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
