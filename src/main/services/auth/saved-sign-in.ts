import { transaction } from '@main/db';
import { deleteSettings, readSetting, writeSetting } from '@main/db/settings';

import { decrypt, encrypt } from '../../utils/crypto';

const EMAIL = 'saved_email';
const PASSWORD = 'saved_password_encrypted';

/**
 * The credentials of the last sign-in on this computer. The window uses them to sign in again when its session has
 * ended.
 */
export const savedSignIn = {
  read(): { email: string; password: string } | undefined {
    const email = readSetting(EMAIL);
    const password = readSetting(PASSWORD);
    return email && password ? { email, password: decrypt(password) } : undefined;
  },

  keep(email: string, password: string): void {
    transaction(() => {
      writeSetting(EMAIL, email);
      writeSetting(PASSWORD, encrypt(password));
    });
  },

  update(formerEmail: string, { email, password }: { email?: string; password?: string }): void {
    if (readSetting(EMAIL) !== formerEmail) return;
    if (email) writeSetting(EMAIL, email);
    if (password) writeSetting(PASSWORD, encrypt(password));
  },

  forget(): void {
    deleteSettings([EMAIL, PASSWORD]);
  },
};
