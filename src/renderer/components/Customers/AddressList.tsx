import { Badge, Button, Field, IconButton, TextInput } from '@renderer/ui';
import type { CustomerAddress } from '@shared/channels/customers';
import { deliveryAddress } from '@shared/utils/addresses';
import { Plus, X } from 'lucide-react';
import type { KeyboardEvent } from 'react';

export interface AddressListProps {
  addresses: CustomerAddress[];
  onChange: (addresses: CustomerAddress[]) => void;
  /** The address that staff are typing. It is saved with the customer even if staff haven't added it to the list. */
  draft: AddressDraft;
  onDraft: (draft: AddressDraft) => void;
}

const EMPTY = { street: '', number: '', neighborhood: '', complement: '' };

export const NO_DRAFT = { isOpen: false, isChecked: false, fields: EMPTY };
type AddressDraft = typeof NO_DRAFT;

const isComplete = ({ fields }: AddressDraft): boolean =>
  Boolean(fields.street && fields.number && fields.neighborhood);

/** Adds the typed address, if any, to the customer's addresses. Returns undefined if the address is half filled in. */
export function withDraft(addresses: CustomerAddress[], draft: AddressDraft): CustomerAddress[] | undefined {
  if (!draft.isOpen || Object.values(draft.fields).every((text) => !text.trim())) return addresses;
  if (!isComplete(draft)) return undefined;
  return [...addresses, { ...draft.fields, id: Date.now(), default: addresses.length === 0 }];
}

export function AddressList({ addresses, onChange, draft, onDraft }: AddressListProps) {
  const { isOpen: isAdding, isChecked, fields } = draft;
  const destination = deliveryAddress(addresses);

  function add() {
    const added = isComplete(draft) && withDraft(addresses, draft);
    if (!added) return onDraft({ ...draft, isChecked: true });
    onChange(added);
    onDraft(NO_DRAFT);
  }

  function addOnEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter') return;
    // Enter would otherwise submit the customer's form.
    event.preventDefault();
    add();
  }

  const field = (name: keyof typeof EMPTY, label: string, required = true) => (
    <Field label={label} required={required} error={required && isChecked && !fields[name] ? 'Preencha' : undefined}>
      <TextInput
        value={fields[name]}
        onChange={(text) => onDraft({ ...draft, fields: { ...fields, [name]: text } })}
        onKeyDown={addOnEnter}
        autoComplete="off"
      />
    </Field>
  );

  return (
    <section>
      <header className="mb-2 flex items-center justify-between">
        <h3 className="text-lg font-bold">Endereços</h3>
        {!isAdding && (
          <Button size="sm" icon={Plus} onClick={() => onDraft({ ...draft, isOpen: true })}>
            Adicionar
          </Button>
        )}
      </header>
      {isAdding && (
        <fieldset aria-label="Novo endereço" className="border-line bg-sunken mb-3 rounded-lg border p-4">
          <div className="grid grid-cols-2 gap-3 sm:grid-cols-[3fr_1fr]">
            {field('street', 'Rua')}
            {field('number', 'Nº')}
            {field('neighborhood', 'Bairro')}
            {field('complement', 'Comp.', false)}
          </div>
          <div className="mt-3 flex justify-end gap-2">
            <Button onClick={() => onDraft({ ...draft, isOpen: false })}>Cancelar</Button>
            <Button variant="primary" onClick={add}>
              Incluir
            </Button>
          </div>
        </fieldset>
      )}
      {addresses.length === 0 ? (
        <p className="text-muted">Nenhum endereço cadastrado.</p>
      ) : (
        <ul className="border-line divide-line divide-y rounded-lg border">
          {addresses.map((address, index) => (
            <li key={address.id ?? index} className="flex items-center gap-3 py-2 pr-2 pl-4">
              <div className="min-w-0 flex-1 wrap-anywhere">
                <p className="font-semibold">{[address.street, address.number].filter(Boolean).join(', ')}</p>
                <p className="text-muted text-sm">
                  {[address.neighborhood, address.complement].filter(Boolean).join(' - ')}
                </p>
              </div>
              {address === destination && <Badge tone="brand">Entrega</Badge>}
              <IconButton
                icon={X}
                label="Remover endereço"
                onClick={() => onChange(addresses.filter((other) => other !== address))}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
