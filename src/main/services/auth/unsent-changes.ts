import { readSetting, writeSetting } from '@main/db/settings';
import type { UnsentChange } from '@shared/schemas/cloud-account';

import { decrypt, encrypt } from '../../utils/crypto';

const SETTING = 'cloud_unsent_changes';

/** By the user's id; passwords are encrypted. */
const readAll = () => readSetting(SETTING);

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
