import type { PostalAddress } from '@shared/types/postal-address';
import { useRef, useState } from 'react';

import { ipcClient } from './ipc';

export const postalCodeDigits = (typed: string | null | undefined): string =>
  (typed ?? '').replace(/\D/g, '').slice(0, 8);

/** Formats a postal code as "01310-100", also while it is only partly typed. */
export const formatPostalCode = (typed: string | null | undefined): string =>
  postalCodeDigits(typed).replace(/^(\d{5})(?=\d)/, '$1-');

type AddressField = 'addressZip' | 'addressStreet' | 'addressNeighborhood' | 'addressCity' | 'addressState';

/**
 * Fills in the address of a typed postal code. `onAnswer` gets null if the code doesn't exist, and undefined if no
 * service answers.
 */
export function usePostalCode(
  setField: (name: AddressField, text: string) => void,
  onAnswer: (address: PostalAddress | null | undefined) => void,
) {
  const typed = useRef('');
  const [searching, setSearching] = useState(false);

  async function typePostalCode(text: string): Promise<void> {
    const postalCode = postalCodeDigits(text);
    typed.current = postalCode;
    setField('addressZip', postalCode);
    const isComplete = postalCode.length === 8;
    setSearching(isComplete);
    if (!isComplete) return;

    const address = await ipcClient.invoke('app:findAddress', postalCode).catch((error: unknown) => {
      console.error('Erro ao buscar CEP:', error);
      return undefined;
    });
    // Ignore this answer if the user has typed another postal code meanwhile. That one is looked up separately.
    if (typed.current !== postalCode) return;
    setSearching(false);
    if (address) {
      // Keep the typed street if the answer contains none: a small town has one postal code for all its streets.
      if (address.street) setField('addressStreet', address.street);
      if (address.neighborhood) setField('addressNeighborhood', address.neighborhood);
      if (address.city) setField('addressCity', address.city);
      if (address.state) setField('addressState', address.state);
    }
    onAnswer(address);
  }

  return { searching, typePostalCode };
}
