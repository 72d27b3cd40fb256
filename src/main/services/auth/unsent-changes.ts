import { readSetting, writeSetting } from '@main/db/settings';
import { z } from 'zod';

import { decrypt, encrypt } from '../../utils/crypto';

/** What the cloud still has to learn of an account: all of it, or what replaced the e-mail and password it knows. */
export interface UnsentChange {
  isRegistration?: boolean;
  formerEmail?: string;
  formerPassword?: string;
}

const SETTING = 'cloud_unsent_changes';

/** By the user's id; passwords are encrypted. */
const changes = z.record(
  z.string(),
  z.object({
    isRegistration: z.boolean().optional(),
    formerEmail: z.string().optional(),
    formerPassword: z.string().optional(),
  }),
);

const readAll = () => changes.safeParse(readSetting(SETTING)).data ?? {};

/**
 * Accounts that were made or changed here while the central server couldn't be told. As long as an account is listed,
 * its password is what this computer says it is.
 */
export const unsentChanges = {
  of(userId: number): UnsentChange | undefined {
    const change = readAll()[userId];
    return change && { ...change, formerPassword: change.formerPassword && decrypt(change.formerPassword) };
  },

  /** Of several changes in a row the cloud knows only what was before the first. */
  add(userId: number, { formerPassword, ...change }: UnsentChange): void {
    const all = readAll();
    const password = formerPassword === undefined ? {} : { formerPassword: encrypt(formerPassword) };
    writeSetting(SETTING, { ...all, [userId]: { ...change, ...password, ...all[userId] } });
  },

  remove(userId: number): void {
    const { [userId]: sent, ...others } = readAll();
    if (sent) writeSetting(SETTING, others);
  },

  /** Whether the cloud alone still knows somebody by this e-mail. */
  isFormerEmail(email: string): boolean {
    return Object.values(readAll()).some(({ formerEmail }) => formerEmail === email);
  },
};
