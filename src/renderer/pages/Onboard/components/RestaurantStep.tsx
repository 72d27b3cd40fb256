import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { formatPostalCode, postalCodeDigits, usePostalCode } from '@renderer/lib/postal-code';
import { useRequest } from '@renderer/lib/useRequest';
import { Button, FormField, Loaded, Spinner, TextInput, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Restaurant } from '@shared/types/records';
import { changesOf } from '@shared/utils/changes';
import { useForm } from 'react-hook-form';

import { Step } from './Step';

const USUAL_SERVICE_FEE = 10;

interface Profile {
  name: string;
  phone: string;
  addressZip: string;
  addressStreet: string;
  addressNumber: string;
  addressComplement: string;
  addressNeighborhood: string;
  addressCity: string;
  addressState: string;
}

/**
 * Returns the form's initial values. If the owner has signed in to an existing cloud account, `stored` already has the
 * restaurant's details from there.
 */
const readProfile = (stored: Restaurant | undefined): Profile => ({
  name: stored?.name ?? '',
  phone: stored?.phone ?? '',
  addressZip: postalCodeDigits(stored?.addressZip),
  addressStreet: stored?.addressStreet ?? '',
  addressNumber: stored?.addressNumber ?? '',
  addressComplement: stored?.addressComplement ?? '',
  addressNeighborhood: stored?.addressNeighborhood ?? '',
  addressCity: stored?.addressCity ?? '',
  addressState: stored?.addressState ?? '',
});

export function RestaurantStep({ onDone }: { onDone: () => void }) {
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, []);
  return <Loaded request={restaurant}>{(stored) => <ProfileForm stored={stored} onDone={onDone} />}</Loaded>;
}

function ProfileForm({ stored, onDone }: { stored: Restaurant | undefined; onDone: () => void }) {
  const { invoke } = useIpc();
  const { control, getValues, setValue, setFocus } = useForm({ defaultValues: readProfile(stored) });
  const { searching, typePostalCode } = usePostalCode(getValues, setValue, (address) => {
    if (address) toast.success('Endereço preenchido!');
    // `null` means that the postal code doesn't exist. If the search failed, `address` is undefined, and no message is
    // shown.
    else if (address === null) toast.error('CEP não encontrado');
  });

  async function save() {
    const profile = getValues();
    if (!profile.name.trim()) {
      toast.invalid('O nome do restaurante é obrigatório');
      return setFocus('name');
    }
    const changes = changesOf(readProfile(stored), { ...profile, name: profile.name.trim() });
    const serviceFee = stored?.serviceFeePercent ? {} : { serviceFeePercent: USUAL_SERVICE_FEE };
    const request = invoke(IpcChannel.RESTAURANT_UPDATE, { ...changes, ...serviceFee });
    if (!(await orToast(request, 'Erro ao salvar restaurante'))) return;
    toast.success('Perfil salvo!');
    onDone();
  }

  return (
    <Step
      title="Dados do Estabelecimento"
      description="Preencha as informações básicas do seu negócio."
      footer={
        <Button variant="primary" size="lg" onClick={save}>
          Salvar e Continuar
        </Button>
      }
    >
      <div className="grid grid-cols-12 items-start gap-x-4 gap-y-5 *:col-span-12">
        <FormField control={control} name="addressZip" label="CEP (Auto-preencher)" className="sm:col-span-4">
          {(field) => (
            <TextInput
              {...field}
              value={formatPostalCode(field.value)}
              onChange={(typed) => void typePostalCode(typed)}
              inputMode="numeric"
              placeholder="00000-000"
              trailing={searching && <Spinner label="Buscando endereço" className="mr-2" />}
            />
          )}
        </FormField>
        <FormField control={control} name="name" label="Nome do Restaurante" required className="sm:col-span-8">
          {(field) => <TextInput {...field} placeholder="Zarn Lanches..." />}
        </FormField>
        <FormField control={control} name="phone" label="Telefone (WhatsApp)">
          {(field) => <TextInput {...field} type="tel" placeholder="(00) 00000-0000" />}
        </FormField>
        <FormField control={control} name="addressStreet" label="Rua / Logradouro" className="sm:col-span-9">
          {(field) => <TextInput {...field} placeholder="Av. Central" />}
        </FormField>
        <FormField control={control} name="addressNumber" label="Nº" className="sm:col-span-3">
          {(field) => <TextInput {...field} placeholder="123" />}
        </FormField>
        <FormField control={control} name="addressComplement" label="Complemento" className="sm:col-span-6">
          {(field) => <TextInput {...field} placeholder="complemento" />}
        </FormField>
        <FormField control={control} name="addressNeighborhood" label="Bairro" className="sm:col-span-6">
          {(field) => <TextInput {...field} placeholder="Centro" />}
        </FormField>
        <FormField control={control} name="addressCity" label="Cidade" className="sm:col-span-8">
          {(field) => <TextInput {...field} placeholder="Sua Cidade" />}
        </FormField>
        <FormField control={control} name="addressState" label="UF" className="sm:col-span-4">
          {(field) => (
            <TextInput
              {...field}
              onChange={(typed) => field.onChange(typed.toUpperCase())}
              maxLength={2}
              placeholder="SP"
            />
          )}
        </FormField>
      </div>
    </Step>
  );
}
