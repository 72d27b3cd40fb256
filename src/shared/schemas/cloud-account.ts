import { z } from 'zod';

/** A field with an unexpected type counts as missing, so that the other fields can still be read. */
const text = z.string().optional().catch(undefined);
const id = z
  .union([z.string(), z.number().transform(String)])
  .optional()
  .catch(undefined);

/**
 * The restaurant's account at the central server, as this computer stores it. Fields that ZarnFood doesn't know are
 * kept.
 */
export const cloudAccount = z.looseObject({
  token: text,
  /** The last part of the web menu's address, such as "cantina-da-bia". */
  slug: text,
  userId: id,
  name: text,
  email: text,
  user: z.looseObject({ id, name: text, email: text }).optional().catch(undefined),
});
export type CloudAccount = z.infer<typeof cloudAccount>;

export const unsentChange = z.object({
  isRegistration: z.boolean().optional(),
  formerEmail: z.string().optional(),
  formerPassword: z.string().optional(),
});
export type UnsentChange = z.infer<typeof unsentChange>;
