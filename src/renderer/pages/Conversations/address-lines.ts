import type { CustomerAddress } from '@shared/channels/customers';

const join = (separator: string, ...parts: (string | undefined)[]) => parts.filter(Boolean).join(separator);

/** "Rua das Flores, 12 — Apto 2": older addresses have all of it in the street. */
export const streetLine = ({ street, number, complement }: CustomerAddress): string =>
  join(' — ', join(', ', street, number), complement);

/** "Centro, Goiânia" */
export const areaLine = ({ neighborhood, city }: CustomerAddress): string => join(', ', neighborhood, city);
