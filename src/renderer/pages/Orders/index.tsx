import { CashierActionModal, type CashActionType } from '@renderer/components/Cashier/CashierActionModal';
import { tellOfClosedRegister, useCashRegister } from '@renderer/components/Cashier/useCashRegister';
import { ErrorBoundary } from '@renderer/components/shared/ErrorBoundary';
import { OpenKitchenButton } from '@renderer/components/shared/OpenKitchenButton';
import { cn, useIpc } from '@renderer/lib';
import { useLinkedQuery } from '@renderer/lib/useLinkedQuery';
import { Button, ErrorState, IconButton, SearchInput, Select, Skeleton } from '@renderer/ui';
import { ACTIVE_STATUSES } from '@shared/utils/order-flow';
import { History, Plus } from 'lucide-react';
import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { useLocation } from 'react-router';

import type { ShownOrder } from '../../components/Orders/order-details';
import { CHANNEL_FILTERS, channelOf, type OrderChannel } from '../../components/Orders/order-labels';
import { OrderModal } from '../../components/Orders/OrderModal';
import { boardColumns } from './board-columns';
import { CashBar } from './components/CashBar';
import { HistoryModal } from './components/HistoryModal';
import { KanbanColumn } from './components/KanbanColumn';
import { NewOrderDialog } from './components/NewOrderDialog';
import { QuestionDialog } from './components/QuestionDialog';
import { createOrderActions, type Question } from './order-actions';
import type { HistoryFilters } from './todays-orders';
import { useAutoConfirm, useOpenOrders } from './useBoard';

const BOARD_CHANNELS: typeof CHANNEL_FILTERS = [...CHANNEL_FILTERS, { value: 'manual', label: 'Manual' }];

/** The order board. It shows open orders in columns by status. */
export default function OrdersPage() {
  const { invoke } = useIpc();
  const newOrderButton = useRef<HTMLButtonElement>(null);
  const { comesFrom } = (useLocation().state ?? {}) as { comesFrom?: string };
  useEffect(() => {
    // After a sale, focus this button, so that Enter starts the next sale.
    if (comesFrom === '/pos') newOrderButton.current?.focus();
  }, [comesFrom]);
  const [search, setSearch] = useState('');
  useLinkedQuery((query) => setSearch((typed) => query.get('search') ?? typed));
  const [channel, setChannel] = useState<OrderChannel | 'all'>('all');
  const { data, error, reload } = useOpenOrders(search);
  // `useDeferredValue` keeps the search field responsive while the cards are rendered.
  const orders = useDeferredValue(data);
  const cash = useCashRegister();
  const isAutoConfirmed = useAutoConfirm();

  // Each dialog has its own state, because two can be open at once, such as the payment on top of an order's details.
  const [isHistoryOpen, setIsHistoryOpen] = useState(false);
  const [historyFilters, setHistoryFilters] = useState<HistoryFilters>({ search: '', status: 'all', channel: 'all' });
  const [details, setDetails] = useState<ShownOrder | null>(null);
  const [question, setQuestion] = useState<Question | null>(null);
  const [isChoosingSale, setIsChoosingSale] = useState(false);
  const [cashAction, setCashAction] = useState<CashActionType | null>(null);

  const actions = useMemo(
    () =>
      createOrderActions({
        invoke,
        reload,
        setDetails,
        ask: setQuestion,
      }),
    [invoke, reload],
  );

  const shown = useMemo(
    () => orders?.filter((order) => channel === 'all' || channelOf(order) === channel),
    [orders, channel],
  );

  function startSale() {
    if (cash.canSell) return setIsChoosingSale(true);
    tellOfClosedRegister();
    setCashAction('open');
  }

  return (
    <div className="flex h-full min-h-120 flex-col gap-4">
      <header className="flex flex-wrap items-center gap-3">
        <h1 className="text-2xl font-bold tracking-tight max-sm:flex-1">Pedidos</h1>
        <div className="min-w-36 flex-1 max-sm:order-1 sm:max-w-96">
          <SearchInput label="Buscar por cliente ou número..." value={search} onChange={setSearch} />
        </div>
        <Select
          aria-label="Canal"
          options={BOARD_CHANNELS}
          value={channel}
          onChange={setChannel}
          className="w-32 max-sm:order-1 min-[24rem]:w-40 sm:w-44"
        />
        <div className="flex flex-wrap items-center gap-2 max-sm:order-2 max-sm:w-full max-sm:*:flex-1 sm:ml-auto">
          {cash.isControlled && <CashBar isOpen={cash.isOpen} onAction={setCashAction} />}
          {/* While the register is closed, this button looks disabled, and a click on it explains the reason. */}
          <Button
            variant={cash.canSell ? 'primary' : 'secondary'}
            icon={Plus}
            ref={newOrderButton}
            onClick={startSale}
            className={cn('max-sm:px-3', !cash.canSell && 'text-muted bg-sunken')}
          >
            Novo Pedido
          </Button>
        </div>
        <OpenKitchenButton className="max-[90rem]:px-3">
          <span className="max-[90rem]:sr-only">Cozinha</span>
        </OpenKitchenButton>
        <IconButton
          icon={History}
          label="Histórico de Pedidos"
          variant="secondary"
          onClick={() => setIsHistoryOpen(true)}
        />
      </header>

      {shown ? (
        <div className="flex min-h-0 flex-1 snap-x snap-mandatory gap-3 overflow-x-auto">
          {boardColumns(shown, isAutoConfirmed).map((status) => (
            <KanbanColumn
              key={status}
              status={status}
              orders={shown}
              onCardClick={actions.openDetails}
              onCardAction={actions.pressCardButton}
            />
          ))}
        </div>
      ) : (
        <BoardPlaceholder error={error} onRetry={reload} />
      )}

      {isHistoryOpen && (
        <HistoryModal
          filters={historyFilters}
          onFilter={setHistoryFilters}
          onClose={() => setIsHistoryOpen(false)}
          onOrderClick={actions.openDetails}
        />
      )}
      {details && (
        <ErrorBoundary>
          <OrderModal
            order={details}
            onClose={() => setDetails(null)}
            onUpdateStatus={() => actions.advance(details)}
            onCancel={(reason) => actions.cancel(details, reason)}
            onProcessPayment={() => actions.askPayment(details)}
          />
        </ErrorBoundary>
      )}
      {question && (
        <QuestionDialog
          question={question}
          actions={actions}
          // Close only the dialog of this question. Staff may have opened another one while the delivery code was
          // checked.
          onClose={() => setQuestion((open) => (open === question ? null : open))}
        />
      )}
      {isChoosingSale && <NewOrderDialog onClose={() => setIsChoosingSale(false)} />}
      {cashAction && (
        <CashierActionModal type={cashAction} onClose={() => setCashAction(null)} onSuccess={cash.reload} />
      )}
    </div>
  );
}

function BoardPlaceholder({ error, onRetry }: { error: string | undefined; onRetry: () => Promise<void> }) {
  if (error) return <ErrorState message={error} onRetry={onRetry} />;
  return (
    <div className="flex min-h-0 flex-1 gap-3 overflow-hidden" aria-label="Carregando pedidos" aria-busy>
      {ACTIVE_STATUSES.map((status) => (
        <Skeleton key={status} className="h-full min-w-51 flex-1 rounded-lg" />
      ))}
    </div>
  );
}
