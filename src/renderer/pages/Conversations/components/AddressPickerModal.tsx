/*
 * Shows a customer's stored addresses and a form for a new one, and reports the chosen address
 * through `onSelect`. `AddressPickerModal` loads the customer, and `AddressDialog` is rendered
 * only when the data is there, so that its first state can depend on the number of addresses. A
 * press on a stored address selects it at once, while a new one is checked and stored before it is
 * selected. Neither path calls `onClose`, so closing the dialog after a choice is up to the
 * parent.
 */
import { cn, orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Dialog, Field, Loaded, TextInput, toast, usePending } from '@renderer/ui';
import type { CustomerAddress } from '@shared/channels/customers';
import { IpcChannel } from '@shared/types/ipc.types';
import { parseAddresses } from '@shared/utils/addresses';
import { Check, Plus } from 'lucide-react';
import { useState } from 'react';

import { areaLine, streetLine } from '../address-lines';
import { EMPTY_ADDRESS } from '../choices';

interface AddressPickerModalProps {
  customerId: number;
  /**
   * Null while the order has no address. It only decides which button is marked.
   */
  selectedAddress: CustomerAddress | null;
  onSelect: (address: CustomerAddress) => void;
  onClose: () => void;
}

/**
 * Lets staff choose the order's delivery address: one of the customer's, or a new one, which is then stored for the
 * customer.
 */
export function AddressPickerModal(props: AddressPickerModalProps) {
  const customer = useRequest(IpcChannel.CUSTOMERS_GET, [props.customerId], { reloadOn: ['customers:updated'] });
  // Until there is data, a dialog with the same title and close handler stands in, so staff can
  // leave while the request is unanswered.
  return customer.data ? (
    <AddressDialog {...props} addresses={parseAddresses(customer.data.addresses)} />
  ) : (
    <Dialog size="sm" title="Endereço de Entrega" onClose={props.onClose}>
      <Loaded request={customer}>{() => null}</Loaded>
    </Dialog>
  );
}

type NewAddress = typeof EMPTY_ADDRESS & { label: string };
/**
 * Serves both as the first state and as the reset value. `setTyped` gets a new object at each
 * change, so this one stays blank.
 */
const EMPTY: NewAddress = { ...EMPTY_ADDRESS, label: '' };
/**
 * `as const` keeps the literal names, which lets them index the address below. The same list marks
 * the fields as required and checks them in `save`, so the two can't drift apart.
 */
const REQUIRED = ['street', 'number', 'neighborhood'] as const;

function AddressDialog({
  customerId,
  selectedAddress,
  onSelect,
  onClose,
  addresses,
}: AddressPickerModalProps & { addresses: CustomerAddress[] }) {
  const { invoke } = useIpc();
  // Without a stored address the form opens straight away. The value is read only on the first
  // render, so a later change to `addresses` neither opens nor closes the form.
  const [isAdding, setIsAdding] = useState(addresses.length === 0);
  const [typed, setTyped] = useState(EMPTY);

  // Checks, stores and only then selects. Each early return leaves `typed` as it is, so staff can
  // correct the text or try again without entering it twice.
  const [saving, save] = usePending(async () => {
    const address = trimmed(typed);
    // Runs on the trimmed text, so a street of only spaces counts as missing.
    if (REQUIRED.some((name) => !address[name])) return toast.invalid('Preencha rua, número e bairro');
    // The label needs `||` and not `??`, because a field left blank holds an empty string rather
    // than undefined.
    const added = { ...address, id: Date.now(), label: address.label || 'Novo Endereço', default: true };
    const change = { id: customerId, addresses: JSON.stringify([added]) };
    const request = invoke(IpcChannel.CUSTOMERS_UPDATE, change, 'changes');
    if (!(await orToast(request, 'Erro ao salvar endereço'))) return;
    toast.success('Endereço salvo!');
    // Passes on `added` and not `typed`, so the order gets the trimmed text, the id and the label
    // that were sent to be stored.
    onSelect(added);
  });

  // Stays a plain function that returns elements. As a component defined in here it would have a
  // new identity on each render, and React would remount the input and lose the focus after every
  // letter.
  const field = (name: keyof NewAddress, label: string, placeholder: string, isWide = false) => (
    <Field
      label={label}
      required={REQUIRED.some((required) => required === name)}
      className={cn(isWide && 'col-span-2')}
    >
      <TextInput
        value={typed[name]}
        onChange={(text) => setTyped({ ...typed, [name]: text })}
        placeholder={placeholder}
        autoComplete="off"
      />
    </Field>
  );

  // `onSubmit` is set only while the form is open, so submitting can't save a blank address when
  // just the list is shown. The cancel button needs at least one stored address, since there would
  // otherwise be no list to go back to.
  return (
    <Dialog
      size="sm"
      title="Endereço de Entrega"
      onClose={onClose}
      onSubmit={isAdding ? save : undefined}
      busy={saving}
      footer={
        isAdding && (
          <>
            {addresses.length > 0 && (
              <Button
                onClick={() => {
                  setIsAdding(false);
                  // The dialog stays mounted after cancelling, so without this the old text would
                  // be there when the form is opened again.
                  setTyped(EMPTY);
                }}
              >
                Cancelar
              </Button>
            )}
            <Button type="submit" variant="primary" icon={Check} loading={saving}>
              Salvar e Usar
            </Button>
          </>
        )
      }
    >
      <div className="space-y-2">
        {addresses.map((address, index) => (
          <AddressButton
            key={index}
            address={address}
            isSelected={
              address.street === selectedAddress?.street && String(address.number) === String(selectedAddress?.number)
            }
            onClick={() => onSelect(address)}
          />
        ))}
        {isAdding ? (
          <fieldset className="grid grid-cols-2 gap-3 pt-1">
            <legend className="pb-2 font-bold">Novo Endereço</legend>
            {field('street', 'Rua / Avenida', 'Rua das Flores', true)}
            {field('number', 'Número', '123')}
            {field('complement', 'Complemento', 'Apto 2')}
            {field('neighborhood', 'Bairro', 'Centro')}
            {field('city', 'Cidade', 'Goiânia')}
            {field('label', 'Rótulo (opcional)', 'Casa, Trabalho...', true)}
          </fieldset>
        ) : (
          <Button fullWidth icon={Plus} onClick={() => setIsAdding(true)} className="border-dashed">
            Cadastrar Novo Endereço
          </Button>
        )}
      </div>
    </Dialog>
  );
}

interface AddressButtonProps {
  address: CustomerAddress;
  /**
   * The dialog compares street and number only, the number as text, so 12 and "12" match.
   */
  isSelected: boolean;
  onClick: () => void;
}

function AddressButton({ address, isSelected, onClick }: AddressButtonProps) {
  // The list stays visible above the open form. `type="button"` keeps a press on an address from
  // also submitting that form.
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      onClick={onClick}
      className={cn(
        'border-line-strong hover:bg-sunken flex w-full items-center gap-2 rounded-md border px-3 py-2 text-left',
        isSelected && 'border-brand bg-brand/8 ring-1 ring-brand',
      )}
    >
      <span className="min-w-0 flex-1 wrap-anywhere">
        {address.label && <span className="text-muted block text-xs font-bold uppercase">{address.label}</span>}
        <span className="block font-semibold">{streetLine(address)}</span>
        <span className="text-muted block text-sm">{areaLine(address)}</span>
      </span>
      {isSelected && <Check aria-hidden className="text-brand size-5 shrink-0" />}
    </button>
  );
}

/**
 * `Object.fromEntries` loses the names of the keys, so the cast restores them. It holds as long as
 * the form has only text fields, because `trim` is called on each value.
 */
const trimmed = (typed: NewAddress) =>
  Object.fromEntries(Object.entries(typed).map(([name, text]) => [name, text.trim()])) as NewAddress;
