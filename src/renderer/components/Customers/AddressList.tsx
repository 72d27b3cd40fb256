import { Badge, Button, Field, IconButton, TextInput } from '@renderer/ui';
import type { CustomerAddress } from '@shared/channels/customers';
import { deliveryAddress } from '@shared/utils/addresses';
import { Plus, X } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';

interface AddressListProps {
  addresses: CustomerAddress[];
  onChange: (addresses: CustomerAddress[]) => void;
}

const EMPTY = { street: '', number: '', neighborhood: '', complement: '' };

export function AddressList({ addresses, onChange }: AddressListProps) {
  const [isAdding, setIsAdding] = useState(false);
  const [draft, setDraft] = useState(EMPTY);
  const [isIncomplete, setIsIncomplete] = useState(false);
  const destination = deliveryAddress(addresses);

  function add() {
    const isComplete = Boolean(draft.street && draft.number && draft.neighborhood);
    setIsIncomplete(!isComplete);
    if (!isComplete) return;
    onChange([...addresses, { ...draft, id: Date.now(), default: addresses.length === 0 }]);
    setDraft(EMPTY);
    setIsAdding(false);
  }

  function addOnEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter') return;
    // It would save the customer without this address.
    event.preventDefault();
    add();
  }

  const field = (name: keyof typeof EMPTY, label: string, required = true) => (
    <Field label={label} required={required} error={required && isIncomplete && !draft[name] ? 'Preencha' : undefined}>
      <TextInput
        value={draft[name]}
        onChange={(text) => setDraft({ ...draft, [name]: text })}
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
          <Button size="sm" icon={Plus} onClick={() => setIsAdding(true)}>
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
            <Button onClick={() => setIsAdding(false)}>Cancelar</Button>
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
