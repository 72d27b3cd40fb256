import type { PostalAddress } from '@shared/types/postal-address';
import { useRef, useState } from 'react';

import { ipcClient } from './ipc';

/** The digits of what was typed, eight at most. */
export const postalCodeDigits = (typed: string | null | undefined): string =>
  (typed ?? '').replace(/\D/g, '').slice(0, 8);

/** "01310-100"; also while it is being typed. */
export const formatPostalCode = (typed: string | null | undefined): string =>
  postalCodeDigits(typed).replace(/^(\d{5})(?=\d)/, '$1-');

type AddressField = 'addressZip' | 'addressStreet' | 'addressNeighborhood' | 'addressCity' | 'addressState';

/**
 * A postal code that fills in the rest of a form's address once all its digits are typed. `onAnswer` gets null when no
 * such code is known, and undefined when the public directories can't be reached.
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
    // Another code stands there by now, and has a search of its own.
    if (typed.current !== postalCode) return;
    setSearching(false);
    if (address) {
      // The code of a whole town knows no street: what was typed stays.
      if (address.street) setField('addressStreet', address.street);
      if (address.neighborhood) setField('addressNeighborhood', address.neighborhood);
      if (address.city) setField('addressCity', address.city);
      if (address.state) setField('addressState', address.state);
    }
    onAnswer(address);
  }

  return { searching, typePostalCode };
}
