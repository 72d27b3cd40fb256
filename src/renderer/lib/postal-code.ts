import type { PostalAddress } from '@shared/types/postal-address';

import { ipcClient } from './ipc';

/** The digits of what was typed, eight at most. */
export const postalCodeDigits = (typed: string | null | undefined): string =>
  (typed ?? '').replace(/\D/g, '').slice(0, 8);

/** "01310-100"; also while it is being typed. */
export const formatPostalCode = (typed: string | null | undefined): string =>
  postalCodeDigits(typed).replace(/^(\d{5})(?=\d)/, '$1-');

/**
 * Looks an address up by the eight digits of its postal code. Null when no such code is known; fails when the public
 * directories can't be reached. The answer may be late: compare the code with what the form holds by then.
 */
export const findAddress = (postalCode: string): Promise<PostalAddress | null> =>
  ipcClient.invoke('app:findAddress', postalCode);
