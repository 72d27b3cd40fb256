/*
 * Lists customers page by page, with a search, a filter and dialogs to add a customer or open a
 * profile. Search, filter and page are state here and together form the request, so a change to
 * one of them asks the back end for a new list. Changes of search or filter go through `show`,
 * whether they come from the controls or from the URL. The dialogs reload the list through their
 * callbacks after a change.
 */
import { CustomerAvatar } from '@renderer/components/Customers/CustomerAvatar';
import { CustomerMarks } from '@renderer/components/Customers/CustomerMarks';
import { CustomerProfileDrawer, type ProfileTab } from '@renderer/components/Customers/CustomerProfileDrawer';
import { NewCustomerModal } from '@renderer/components/Customers/NewCustomerModal';
import { formatCurrency, formatPhone, useRequest } from '@renderer/lib';
import { useLinkedQuery } from '@renderer/lib/useLinkedQuery';
import {
  Button,
  type Column,
  EmptyState,
  Loaded,
  PageHeader,
  Pagination,
  SearchInput,
  type Segment,
  SegmentedControl,
  Table,
} from '@renderer/ui';
import type { CustomerListFilters } from '@shared/schemas/customers';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Customer } from '@shared/types/records';
import { Ban, Cake, Plus, Star, Users } from 'lucide-react';
import { useState } from 'react';

const PAGE_SIZE = 15;

/**
 * `conditionsOf` compares these values as plain strings, so a new filter needs a branch there too.
 * Without one, it would show the same list as 'all'.
 */
const FILTERS: Segment<string>[] = [
  { value: 'all', label: 'Todos' },
  { value: 'vip', label: 'VIPs', icon: Star },
  { value: 'blocked', label: 'Bloqueados', icon: Ban },
  { value: 'birthday', label: 'Aniversariantes', icon: Cake },
];

/**
 * Turns the chosen filter into conditions for the request. An unknown value, which can come from
 * the URL, gives no conditions, and so the unfiltered list.
 */
function conditionsOf(filter: string): CustomerListFilters {
  if (filter === 'vip') return { vip: true };
  if (filter === 'blocked') return { blocked: true };
  // `getMonth()` counts from 0, so 1 is added: in March it returns 2, and the request asks for
  // month 3.
  if (filter === 'birthday') return { birthdayMonth: new Date().getMonth() + 1 };
  return {};
}

/**
 * Kept outside the component, so the table gets the same array on each render. `CustomerMarks` is
 * itself the cell function of the last column and receives the customer directly.
 */
const COLUMNS: Column<Customer>[] = [
  {
    key: 'customer',
    header: 'Cliente',
    // The birthday is turned around as text: "1990-05-20" becomes "20/05/1990". Going through a
    // `Date` could shift it by a day, because JavaScript reads such a string as midnight in UTC.
    cell: ({ name, birthday }) => (
      <div className="flex items-center gap-3">
        <CustomerAvatar name={name} className="max-sm:hidden" />
        <div className="min-w-0">
          <p className="font-semibold wrap-anywhere">{name || 'Sem nome'}</p>
          <p className="text-muted flex items-center gap-1 text-sm">
            {birthday ? (
              <>
                <Cake aria-hidden className="size-4 shrink-0" />
                {birthday.split('-').reverse().join('/')}
              </>
            ) : (
              'Aniversário não cadastrado'
            )}
          </p>
        </div>
      </div>
    ),
  },
  {
    key: 'phone',
    header: 'Contato',
    cell: ({ phone }) => formatPhone(phone),
    className: 'max-md:hidden whitespace-nowrap',
  },
  {
    key: 'orders',
    header: 'Pedidos',
    cell: ({ totalOrders }) => totalOrders,
    align: 'right',
    className: 'max-md:hidden',
  },
  { key: 'spent', header: 'Total Gasto', cell: ({ totalSpent }) => formatCurrency(totalSpent), align: 'right' },
  { key: 'status', header: 'Status', cell: CustomerMarks },
];

/**
 * One value for both dialogs, so they can't be open together, and a profile can't be open without
 * its customer.
 */
type OpenDialog = { name: 'new' } | { name: 'profile'; customer: Customer };

export default function CustomersPage() {
  const [search, setSearch] = useState('');
  const [page, setPage] = useState(1);
  const [filter, setFilter] = useState('all');
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  // Kept here and not in the drawer, so the next profile opens on the tab that was used last.
  const [profileTab, setProfileTab] = useState<ProfileTab>('data');
  const closeDialog = () => setDialog(null);

  // Changes the search, the filter or both; a part that is left out stays as it is. `??` replaces
  // just a missing value, so an empty string still clears the search.
  function show(change: { search?: string; filter?: string }) {
    setSearch(change.search ?? search);
    setFilter(change.filter ?? filter);
    // The new list may have fewer pages. Staying on page 4 of a search with 10 matches would show
    // no rows, since they all fit on page 1.
    setPage(1);
  }
  // Apply the search or filter in the URL. For example, the notice of birthdays opens this page with a filter.
  useLinkedQuery((query) =>
    show({ search: query.get('search') ?? undefined, filter: query.get('filter') ?? undefined }),
  );

  // `keepPrevious` leaves the old rows on the screen while the next page or search loads, so the
  // table doesn't vanish with each typed letter.
  const list = useRequest(IpcChannel.CUSTOMERS_LIST, [{ search, ...conditionsOf(filter), page, limit: PAGE_SIZE }], {
    keepPrevious: true,
    reloadOn: ['customers:updated'],
  });

  return (
    <div className="flex flex-col lg:h-full">
      <PageHeader
        title="Clientes"
        description={list.data && `(${list.data.data.length} na lista)`}
        actions={
          <Button variant="primary" icon={Plus} onClick={() => setDialog({ name: 'new' })}>
            Novo Cliente
          </Button>
        }
      >
        <SearchInput
          label="Buscar por nome ou telefone..."
          value={search}
          onChange={(text) => show({ search: text })}
          className="sm:w-80"
        />
        <SegmentedControl
          label="Filtrar clientes"
          segments={FILTERS}
          value={filter}
          onChange={(value) => show({ filter: value })}
        />
      </PageHeader>
      <Loaded request={list}>
        {({ data, totalPages }) => (
          <>
            <Table
              label="Clientes"
              columns={COLUMNS}
              rows={data}
              rowKey={({ id }) => id}
              onRowClick={(customer) => setDialog({ name: 'profile', customer })}
              className="min-h-0"
              empty={<EmptyState icon={Users} title="Nenhum cliente encontrado." />}
            />
            <Pagination page={page} pageCount={totalPages} onChange={setPage} />
          </>
        )}
      </Loaded>

      {dialog?.name === 'new' && <NewCustomerModal isDelivery={false} onClose={closeDialog} onSave={list.reload} />}
      {dialog?.name === 'profile' && (
        <CustomerProfileDrawer
          customer={dialog.customer}
          tab={profileTab}
          onTabChange={setProfileTab}
          onUpdate={list.reload}
          onClose={closeDialog}
        />
      )}
    </div>
  );
}
