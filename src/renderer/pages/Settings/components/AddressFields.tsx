/*
 * Draws the address part of the restaurant form and connects it to a postal code lookup. The form
 * owns all values; the lookup hook reads and writes them through the functions it is given and
 * reports its result to a callback. That callback tells the user what happened and may move the
 * focus on to the house number, which has to be typed by hand.
 */
import { formatPostalCode, usePostalCode } from '@renderer/lib/postal-code';
import { FormField, Spinner, TextInput, toast } from '@renderer/ui';
import type { UseFormReturn } from 'react-hook-form';

import type { Profile } from '../restaurant-profile';

/**
 * The fields for the restaurant's address. Typing a complete postal code fills in the street, the district and the
 * city.
 */
export function AddressFields({ form }: { form: UseFormReturn<Profile> }) {
  const { control, formState, setValue, setFocus } = form;
  // The hook gets a way to read the form, a way to write a field, and a callback for the result.
  // Fields filled in by code are marked as changed, just like typed ones. They are validated at
  // once only after a first attempt to submit, so that no errors show up while the form is still
  // being filled in.
  const { searching, typePostalCode } = usePostalCode(
    form.getValues,
    (name, text) => setValue(name, text, { shouldDirty: true, shouldValidate: formState.isSubmitted }),
    (address) => {
      // Without an address, the focus stays where it is and the user is asked to type the rest.
      if (!address) {
        toast.warning('CEP não localizado nas bases públicas. Preencha os campos manualmente.');
        return;
      }
      toast.success('Endereço preenchido automaticamente pelo CEP!');
      // The lookup takes time, and the user may have moved to another field meanwhile. The focus
      // jumps to the number only if it is still in the postal code field, so that nobody is
      // interrupted while typing elsewhere.
      const isStillThere = document.activeElement?.getAttribute('name') === 'addressZip';
      if (isStillThere) setFocus('addressNumber');
    },
  );

  // Props that come after `{...field}` replace those of the field, so their order matters. The
  // postal code is shown formatted, and its typing goes to `typePostalCode` instead of the field's
  // own `onChange`. `void` marks that its promise is deliberately not awaited. The state is stored
  // in capitals, so "sp" becomes "SP".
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
              onChange={(typed) => void typePostalCode(typed)}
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
