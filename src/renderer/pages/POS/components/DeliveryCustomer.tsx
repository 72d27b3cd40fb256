import { formatAddress } from '@renderer/components/Orders/order-details';
import { formatPhone, useRequest } from '@renderer/lib';
import { Button, IconButton, SearchInput, Spinner } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Customer } from '@shared/types/records';
import { MapPinOff, X } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

import { NewCustomerModal } from '../../../components/Customers/NewCustomerModal';
import { addressSnapshot } from '../sale';

interface DeliveryCustomerProps {
  customer: Customer | null;
  onChoose: (customer: Customer | null) => void;
  searchField: RefObject<HTMLInputElement | null>;
}

const SHORTEST_SEARCH = 3;

/** The customer of a delivery. Staff search by name or phone number, or add a new customer. */
export function DeliveryCustomer({ customer, onChoose, searchField }: DeliveryCustomerProps) {
  const [search, setSearch] = useState('');
  const [isRegistering, setIsRegistering] = useState(false);

  function choose(chosen: Customer | null) {
    onChoose(chosen);
    setSearch('');
  }

  function change() {
    flushSync(() => choose(null));
    searchField.current?.focus();
  }

  return (
    <section aria-label="Cliente para Entrega">
      {customer ? (
        <ChosenCustomer customer={customer} onClear={change} onAddAddress={() => setIsRegistering(true)} />
      ) : (
        <CustomerSearch
          field={searchField}
          search={search}
          onSearch={setSearch}
          onChoose={choose}
          onRegister={() => setIsRegistering(true)}
        />
      )}
      {isRegistering && (
        <NewCustomerModal
          isDelivery
          initialName={customer?.name ?? ''}
          initialPhone={customer?.phone ?? (/^[\d\s()-]*$/.test(search) ? search : '')}
          onSave={choose}
          onClose={() => setIsRegistering(false)}
        />
      )}
    </section>
  );
}

interface ChosenCustomerProps {
  customer: Customer;
  onClear: () => void;
  onAddAddress: () => void;
}

function ChosenCustomer({ customer, onClear, onAddAddress }: ChosenCustomerProps) {
  const address = addressSnapshot(customer);
  return (
    <div className="border-line-strong flex items-start gap-2 rounded-md border py-2 pl-3">
      <div className="min-w-0 flex-1 text-sm">
        <p className="truncate text-base font-semibold">{customer.name || customer.phone}</p>
        <p className="text-muted">{formatPhone(customer.phone)}</p>
        {address ? (
          <p className="line-clamp-2">{formatAddress(address)}</p>
        ) : (
          <Button size="sm" variant="warning" icon={MapPinOff} className="mt-1" onClick={onAddAddress}>
            Sem endereço: informar
          </Button>
        )}
      </div>
      <IconButton icon={X} label="Trocar cliente" onClick={onClear} />
    </div>
  );
}

interface CustomerSearchProps {
  field: RefObject<HTMLInputElement | null>;
  search: string;
  onSearch: (search: string) => void;
  onChoose: (customer: Customer) => void;
  onRegister: () => void;
}

function CustomerSearch({ field, search, onSearch, onChoose, onRegister }: CustomerSearchProps) {
  const settled = useSettled(search, 300);
  const isLongEnough = settled.length >= SHORTEST_SEARCH;
  const answer = useRequest(IpcChannel.CUSTOMERS_LIST, isLongEnough ? [{ search: settled }] : null, {
    keepPrevious: true,
  });
  const found = (search.length >= SHORTEST_SEARCH && isLongEnough && answer.data?.data) || [];
  const isAnswered = settled === search && isLongEnough && !answer.loading;

  return (
    <>
      <SearchInput
        ref={field}
        label="Cliente para Entrega"
        placeholder="Buscar por nome ou telefone..."
        value={search}
        onChange={onSearch}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && isAnswered && found[0]) onChoose(found[0]);
        }}
      />
      {answer.loading && (
        <p className="text-muted flex items-center gap-2 py-2 text-sm">
          <Spinner className="size-4" /> Buscando…
        </p>
      )}
      {found.length > 0 && (
        <ul className="border-line divide-line mt-1 max-h-52 divide-y overflow-y-auto rounded-md border">
          {found.map((customer) => (
            <li key={customer.id}>
              <button
                type="button"
                onClick={() => onChoose(customer)}
                className="hover:bg-sunken flex min-h-12 w-full flex-col px-3 py-1.5 text-left focus-visible:-outline-offset-3"
              >
                <span className="font-semibold">{customer.name || 'Sem nome'}</span>
                <span className="text-muted text-sm">{formatPhone(customer.phone)}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
      {isAnswered && found.length === 0 && (
        <div className="space-y-2 py-2 text-center">
          <p className="text-muted">{answer.error ? 'Erro ao buscar clientes' : 'Nenhum cliente encontrado'}</p>
          <Button fullWidth onClick={onRegister}>
            + CADASTRAR NOVO CLIENTE
          </Button>
        </div>
      )}
    </>
  );
}

/** Debounces a text: returns it only after it hasn't changed for the given time. */
function useSettled(text: string, milliseconds: number): string {
  const [settled, setSettled] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), milliseconds);
    return () => clearTimeout(timer);
  }, [text, milliseconds]);
  return settled;
}
