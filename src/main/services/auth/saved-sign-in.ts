import { transaction } from '@main/db';
import { deleteSettings, readRawSetting, writeRawSetting } from '@main/db/settings';

import { decrypt, encrypt } from '../../utils/crypto';

const EMAIL = 'saved_email';
const PASSWORD = 'saved_password_encrypted';

/** The last sign-in made on this computer, repeated by itself when the window's session has ended. */
export const savedSignIn = {
  read(): { email: string; password: string } | undefined {
    const email = readRawSetting(EMAIL);
    const password = readRawSetting(PASSWORD);
    return email && password ? { email, password: decrypt(password) } : undefined;
  },

  keep(email: string, password: string): void {
    transaction(() => {
      writeRawSetting(EMAIL, email);
      writeRawSetting(PASSWORD, encrypt(password));
    });
  },

  /** A changed account stays signed in, where it is the one that was saved. */
  follow(formerEmail: string, { email, password }: { email?: string; password?: string }): void {
    if (readRawSetting(EMAIL) !== formerEmail) return;
    if (email) writeRawSetting(EMAIL, email);
    if (password) writeRawSetting(PASSWORD, encrypt(password));
  },

  forget(): void {
    deleteSettings([EMAIL, PASSWORD]);
  },
};
