import type { CustomerAddress } from '@shared/channels/customers';

const join = (separator: string, ...parts: (string | undefined)[]) => parts.filter(Boolean).join(separator);

/**
 * The first line of an address, such as "Rua das Flores, 12 — Apto 2". Older addresses have all of this in `street`.
 */
export const streetLine = ({ street, number, complement }: CustomerAddress): string =>
  join(' — ', join(', ', street, number), complement);

/** The second line of an address, such as "Centro, Goiânia". */
export const areaLine = ({ neighborhood, city }: CustomerAddress): string => join(', ', neighborhood, city);
