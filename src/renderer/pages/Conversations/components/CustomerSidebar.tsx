/*
 * Loads one customer's record and shows it as a narrow column: picture, name and phone on top,
 * then totals, facts and two buttons. The record comes from a single request, and the same object
 * feeds the column, `Facts` and the profile drawer. The drawer calls `reload` after an edit, so
 * the column behind it is read again too.
 */
import { CustomerAvatar } from '@renderer/components/Customers/CustomerAvatar';
import { CustomerProfileDrawer, type ProfileTab } from '@renderer/components/Customers/CustomerProfileDrawer';
import { formatCurrency, formatDate, useRequest } from '@renderer/lib';
import { Button, ErrorState } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Customer } from '@shared/types/records';
import { deliveryAddress, parseAddresses } from '@shared/utils/addresses';
import { Cake, CalendarDays, History, type LucideIcon, MapPin, Phone, StickyNote, UserRound } from 'lucide-react';
import { type ReactNode, useState } from 'react';

import { streetLine } from '../address-lines';

export function CustomerSidebar({ customerId }: { customerId: number }) {
  // The record is requested again when `customers:updated` arrives, so changes made elsewhere in
  // the program show up here without reopening the column.
  const {
    data: customer,
    error,
    reload,
  } = useRequest(IpcChannel.CUSTOMERS_GET, [customerId], {
    reloadOn: ['customers:updated'],
  });
  // One value holds both whether the drawer is open and which tab it shows: null means closed.
  // Each button opens the drawer by setting its tab, and the drawer changes tabs through the same
  // setter.
  const [tab, setTab] = useState<ProfileTab | null>(null);
  // A record that is present wins over an error. The error message with its retry button appears
  // only when there is nothing to show.
  if (!customer) {
    return error ? (
      <ErrorState message={error} onRetry={reload} />
    ) : (
      <p className="text-muted px-4 py-10 text-center">Carregando dados do cliente...</p>
    );
  }
  return (
    <div className="h-full overflow-y-auto p-4">
      <header className="flex flex-col items-center pb-4 text-center">
        <CustomerAvatar name={customer.name} className="size-20 text-3xl" />
        <h2 className="mt-2 text-xl font-bold wrap-anywhere">{customer.name}</h2>
        <p className="text-muted flex items-center gap-1.5">
          <Phone aria-hidden className="size-4" />
          {customer.phone}
        </p>
      </header>

      <Section title="Resumo">
        <dl className="grid grid-cols-2 gap-2">
          <Figure label="Pedidos">{customer.totalOrders}</Figure>
          <Figure label="Gasto Total">{formatCurrency(customer.totalSpent)}</Figure>
        </dl>
      </Section>
      <Section title="Dados">
        <Facts customer={customer} />
      </Section>

      <div className="mt-5 space-y-2">
        <Button fullWidth icon={History} onClick={() => setTab('orders')}>
          Histórico de Pedidos
        </Button>
        <Button fullWidth icon={UserRound} onClick={() => setTab('data')}>
          Ver Perfil Completo
        </Button>
      </div>
      {tab && (
        <CustomerProfileDrawer
          customer={customer}
          tab={tab}
          onTabChange={setTab}
          onUpdate={reload}
          onClose={() => setTab(null)}
        />
      )}
    </div>
  );
}

function Facts({ customer: { addresses, birthday, createdAt, notes } }: { customer: Customer }) {
  // The record keeps its addresses in a form that must be parsed first. `deliveryAddress` then
  // picks one of them, or gives nothing, in which case a placeholder text is shown.
  const address = deliveryAddress(parseAddresses(addresses));
  // The address line leaves out the complement by blanking it in a copy, so the record itself
  // stays unchanged. Empty parts are dropped before joining: a street line "Rua A, 10" with the
  // neighborhood "Centro" gives "Rua A, 10 - Centro", and without a neighborhood just "Rua A, 10",
  // with no loose dash. Birthday and notes take no space when they are empty.
  return (
    <dl className="space-y-3">
      <Fact icon={MapPin} label="Endereço Principal">
        {address ? (
          [streetLine({ ...address, complement: '' }), address.neighborhood].filter(Boolean).join(' - ')
        ) : (
          <em className="text-muted">Nenhum endereço cadastrado</em>
        )}
      </Fact>
      {birthday && (
        <Fact icon={Cake} label="Aniversário">
          {birthday}
        </Fact>
      )}
      <Fact icon={CalendarDays} label="Cliente desde">
        {formatDate(createdAt)}
      </Fact>
      {notes && (
        <Fact icon={StickyNote} label="Observações">
          <span className="tint-warning tinted mt-1 block rounded-md border px-3 py-2 whitespace-pre-line">
            {notes}
          </span>
        </Fact>
      )}
    </dl>
  );
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="border-line mt-1 border-t py-4">
    <h3 className="text-muted mb-3 text-xs font-bold uppercase">{title}</h3>
    {children}
  </section>
);

/**
 * The label comes first in the markup, as a `dl` requires, while `flex-col-reverse` paints the
 * value above it.
 */
const Figure = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="bg-sunken flex flex-col-reverse rounded-md px-2 py-2.5 text-center">
    <dt className="text-muted text-xs font-semibold uppercase">{label}</dt>
    <dd className="text-lg font-bold">{children}</dd>
  </div>
);

/**
 * The value's left padding lines it up with the label text: icon 1rem plus gap 0.75rem is 1.75rem,
 * which is `pl-7`. Change the three sizes together.
 */
const Fact = ({ icon: Icon, label, children }: { icon: LucideIcon; label: string; children: ReactNode }) => (
  <div className="wrap-anywhere">
    <dt className="text-muted flex items-center gap-3 text-sm">
      <Icon aria-hidden className="size-4" />
      {label}
    </dt>
    <dd className="pl-7">{children}</dd>
  </div>
);
