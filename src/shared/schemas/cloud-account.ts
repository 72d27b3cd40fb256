import { z } from 'zod';

/** A member of another form than agreed counts as absent: the server may grow, and old records stay readable. */
const text = z.string().optional().catch(undefined);
const id = z
  .union([z.string(), z.number().transform(String)])
  .optional()
  .catch(undefined);

/** What the restaurant knows of its account at the central server; members that nobody reads are kept with it. */
export const cloudAccount = z.looseObject({
  /** Admits the calls that act for the account. */
  token: text,
  /** The web menu's address. */
  slug: text,
  userId: id,
  name: text,
  email: text,
  user: z.looseObject({ id, name: text, email: text }).optional().catch(undefined),
});
export type CloudAccount = z.infer<typeof cloudAccount>;

/** What the cloud still has to learn of an account: all of it, or what replaced the e-mail and password it knows. */
export const unsentChange = z.object({
  isRegistration: z.boolean().optional(),
  formerEmail: z.string().optional(),
  formerPassword: z.string().optional(),
});
export type UnsentChange = z.infer<typeof unsentChange>;
