import type { PostalAddress } from '@shared/types/postal-address';
import { useRef, useState } from 'react';

import { ipcClient } from './ipc';

export const postalCodeDigits = (typed: string | null | undefined): string =>
  (typed ?? '').replace(/\D/g, '').slice(0, 8);

/** Formats a postal code as "01310-100", also while it is only partly typed. */
export const formatPostalCode = (typed: string | null | undefined): string =>
  postalCodeDigits(typed).replace(/^(\d{5})(?=\d)/, '$1-');

type AddressField = 'addressZip' | 'addressStreet' | 'addressNeighborhood' | 'addressCity' | 'addressState';

const FOUND_PARTS = [
  ['addressStreet', 'street'],
  ['addressNeighborhood', 'neighborhood'],
  ['addressCity', 'city'],
  ['addressState', 'state'],
] as const;

/**
 * Fills in the address of a typed postal code. `onAnswer` gets null if the code doesn't exist, and undefined if no
 * service answers.
 */
export function usePostalCode(
  readField: (name: AddressField) => string,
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

    const before = FOUND_PARTS.map(([field]) => readField(field));
    const address = await ipcClient.invoke('app:findAddress', postalCode).catch((error: unknown) => {
      console.error('Erro ao buscar CEP:', error);
      return undefined;
    });
    // Ignore this answer if the user has typed another postal code meanwhile. That one is looked up separately.
    if (typed.current !== postalCode) return;
    setSearching(false);
    if (address) {
      // Keep what the user has typed while waiting for the answer. Also keep the typed street if the answer contains none:
      // a small town has one postal code for all its streets.
      FOUND_PARTS.forEach(([field, part], index) => {
        if (address[part] && readField(field) === before[index]) setField(field, address[part]);
      });
    }
    onAnswer(address);
  }

  return { searching, typePostalCode };
}
