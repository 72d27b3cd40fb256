import type { Restaurant } from '@shared/types/records';
import { z } from 'zod';

export const profileSchema = z.object({
  logoPath: z.string().nullable(),
  name: z.string(),
  cnpj: z.string(),
  phone: z.string(),
  // Required because the web menu calculates delivery distances from the restaurant's postal code.
  addressZip: z.string().length(8, 'O CEP do restaurante é obrigatório e deve conter 8 dígitos.'),
  addressStreet: z.string(),
  addressNumber: z.string(),
  addressComplement: z.string(),
  addressNeighborhood: z.string(),
  addressCity: z.string(),
  addressState: z.string(),
  farewellMessage: z.string(),
});

/** The restaurant's data that RestaurantTab edits, without the opening hours. */
export type Profile = z.infer<typeof profileSchema>;

export const readProfile = (stored: Restaurant): Profile => ({
  logoPath: stored.logoPath,
  name: stored.name,
  cnpj: stored.cnpj ?? '',
  phone: stored.phone ?? '',
  // Don't cut the postal code to eight digits: if a stored one is too long, the form must show that as an error.
  addressZip: (stored.addressZip ?? '').replace(/\D/g, ''),
  addressStreet: stored.addressStreet ?? '',
  addressNumber: stored.addressNumber ?? '',
  addressComplement: stored.addressComplement ?? '',
  addressNeighborhood: stored.addressNeighborhood ?? '',
  addressCity: stored.addressCity ?? '',
  addressState: stored.addressState ?? '',
  farewellMessage: stored.farewellMessage ?? '',
});
