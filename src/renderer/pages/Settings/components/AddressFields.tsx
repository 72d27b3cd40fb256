import { findAddress, formatPostalCode, postalCodeDigits } from '@renderer/lib/postal-code';
import { FormField, Spinner, TextInput, toast } from '@renderer/ui';
import { useState } from 'react';
import type { UseFormReturn } from 'react-hook-form';

import type { Profile } from '../restaurant-profile';

/** The restaurant's address. A complete postal code fills in what it knows of it. */
export function AddressFields({ form }: { form: UseFormReturn<Profile> }) {
  const { control, formState, getValues, setValue, setFocus } = form;
  const [searching, setSearching] = useState(false);

  function typePostalCode(postalCode: string) {
    setValue('addressZip', postalCode, { shouldValidate: formState.isSubmitted });
    setSearching(postalCode.length === 8);
    if (postalCode.length === 8) void search(postalCode);
  }

  async function search(postalCode: string) {
    const address = await findAddress(postalCode).catch((error: unknown) => {
      console.error('Erro ao buscar CEP:', error);
      return null;
    });
    // Another code stands there by now, and has a search of its own.
    if (getValues('addressZip') !== postalCode) return;
    setSearching(false);
    if (!address) {
      toast.warning('CEP não localizado nas bases públicas. Preencha os campos manualmente.');
      return;
    }
    // The code of a whole town knows no street: what was typed stays.
    if (address.street) setValue('addressStreet', address.street);
    if (address.neighborhood) setValue('addressNeighborhood', address.neighborhood);
    if (address.city) setValue('addressCity', address.city);
    if (address.state) setValue('addressState', address.state);
    toast.success('Endereço preenchido automaticamente pelo CEP!');
    const isStillThere = document.activeElement?.getAttribute('name') === 'addressZip';
    if (isStillThere) setFocus('addressNumber');
  }

  return (
    <>
      <FormField
        control={control}
        name="addressZip"
        label="CEP do Restaurante (Obrigatório)"
        required
        hint="Digite o CEP para buscar o endereço automaticamente. Este CEP é o ponto de partida para calcular a distância e taxa de entrega."
      >
        {(field) => (
          <span className="flex items-center gap-3">
            <TextInput
              {...field}
              value={formatPostalCode(field.value)}
              onChange={(typed) => typePostalCode(postalCodeDigits(typed))}
              inputMode="numeric"
              placeholder="00000-000"
              className="w-36"
            />
            {searching && (
              <span className="text-muted flex items-center gap-2 text-sm">
                <Spinner /> Buscando endereço...
              </span>
            )}
          </span>
        )}
      </FormField>
      <FormField control={control} name="addressStreet" label="Logradouro (Rua)" className="@lg:col-span-9">
        {(field) => <TextInput {...field} placeholder="Rua das Flores" />}
      </FormField>
      <FormField control={control} name="addressNumber" label="Nº" required className="@lg:col-span-3">
        {(field) => <TextInput {...field} placeholder="123" />}
      </FormField>
      <FormField control={control} name="addressComplement" label="Complemento (Opcional)">
        {(field) => <TextInput {...field} placeholder="Apto 101, Galpão B" />}
      </FormField>
      <FormField control={control} name="addressNeighborhood" label="Bairro" className="@lg:col-span-5">
        {(field) => <TextInput {...field} placeholder="Centro" />}
      </FormField>
      <FormField control={control} name="addressCity" label="Cidade" className="@lg:col-span-5">
        {(field) => <TextInput {...field} placeholder="Sua Cidade" />}
      </FormField>
      <FormField control={control} name="addressState" label="UF" className="@lg:col-span-2">
        {(field) => (
          <TextInput
            {...field}
            onChange={(typed) => field.onChange(typed.toUpperCase())}
            maxLength={2}
            placeholder="SP"
          />
        )}
      </FormField>
    </>
  );
}
