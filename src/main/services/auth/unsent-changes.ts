import { readSetting, writeSetting } from '@main/db/settings';
import type { UnsentChange } from '@shared/schemas/cloud-account';

import { decrypt, encrypt } from '../../utils/crypto';

const SETTING = 'cloud_unsent_changes';

/** Returns the unsent changes by user id. The passwords in them are encrypted. */
const readAll = () => readSetting(SETTING);

/** Changes of user accounts that the cloud hasn't received yet. */
export const unsentChanges = {
  of(userId: number): UnsentChange | undefined {
    const change = readAll()[userId];
    return change && { ...change, formerPassword: change.formerPassword && decrypt(change.formerPassword) };
  },

  /**
   * Notes that a user's account has changed. The `formerEmail` and `formerPassword` of an earlier unsent change are
   * kept, because the cloud only knows those.
   */
  add(userId: number, { formerPassword, ...change }: UnsentChange): void {
    const all = readAll();
    const password = formerPassword === undefined ? {} : { formerPassword: encrypt(formerPassword) };
    writeSetting(SETTING, { ...all, [userId]: { ...change, ...password, ...all[userId] } });
  },

  remove(userId: number): void {
    const { [userId]: sent, ...others } = readAll();
    if (sent) writeSetting(SETTING, others);
  },

  /** True if a user had this e-mail until they changed it, and the cloud hasn't received that change yet. */
  isFormerEmail(email: string): boolean {
    return Object.values(readAll()).some(({ formerEmail }) => formerEmail === email);
  },
};
