/*
 * Switches between four views of purchasing and holds the dialogs that belong to them. The parent
 * owns the current view and the draft of the quick entry, while the page of the order list and the
 * open dialog are local. Orders are requested just for their own view. Importing an invoice links
 * two views: its success switches to the orders and opens the dialog for receiving the order it
 * returned.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { Button, Pagination, SegmentedControl } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { FileCode2, PackagePlus, Plus, ShoppingCart, Sparkles, Truck } from 'lucide-react';
import { useState } from 'react';

import { DropZone } from '../components/DropZone';
import { ImportNFeModal } from '../components/ImportNFeModal';
import { PurchaseOrderModal } from '../components/PurchaseOrderModal';
import { PurchaseOrders } from '../components/PurchaseOrders';
import { QuickEntry, type QuickEntryDraft } from '../components/QuickEntry';
import { ReceiveOrderModal } from '../components/ReceiveOrderModal';
import { ReplenishmentSuggestionModal } from '../components/ReplenishmentSuggestionModal';
import { Suppliers } from '../components/Suppliers';
import { useStockRequest } from '../useStockRequest';

/**
 * The single source for the views: the segments are drawn from it and `PurchasesView` is derived
 * from it. `as const` is needed for that, since the type would otherwise be just `string`.
 */
const VIEWS = [
  { value: 'orders', label: 'Pedidos de Compra / Entrada', icon: ShoppingCart },
  { value: 'nfe', label: 'Importar NF-e XML', icon: FileCode2 },
  { value: 'manual', label: 'Entrada Manual Rápida', icon: PackagePlus },
  { value: 'suppliers', label: 'Fornecedores', icon: Truck },
] as const;
export type PurchasesView = (typeof VIEWS)[number]['value'];

/**
 * `QuickEntry` is unmounted when staff choose another view. Its draft survives because it is kept
 * above this tab and passed down.
 */
interface PurchasesTabProps {
  view: PurchasesView;
  onChangeView: (view: PurchasesView) => void;
  quickEntry: QuickEntryDraft;
  onChangeQuickEntry: (draft: QuickEntryDraft) => void;
}

/**
 * The name decides which data a dialog has. Receiving needs an existing order, so its `orderId` is
 * required, while an import may start without a file.
 */
type OpenDialog =
  /** `orderId` is the order to edit. It is missing for a new one. */
  | { name: 'order'; orderId?: number }
  | { name: 'receive'; orderId: number }
  | { name: 'import'; file?: File }
  | { name: 'replenish' };

/** Shows the purchase orders, the import of invoices, the entry of goods without an order, or the suppliers. */
export function PurchasesTab({ view, onChangeView, quickEntry, onChangeQuickEntry }: PurchasesTabProps) {
  // Stays the same when staff switch to another view and back, because this component remains
  // mounted. It starts at 1 again when the whole tab is mounted anew.
  const [page, setPage] = useState(1);
  // The arguments are null in the other views, which have no list of orders to load. Coming back
  // to the orders supplies the arguments again, and a new `page` changes them.
  const orders = useStockRequest(IpcChannel.PURCHASE_LIST, view === 'orders' ? [{ page }] : null, {
    keepPrevious: true,
  });
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  // Shared by the dialogs for editing, receiving and replenishing, which all reload the orders on
  // success. The import takes only `onClose` from it, because its own success handler needs the id
  // of the new order.
  const dialogProps = { onClose: () => setDialog(null), onSuccess: orders.reload };
  // Called with the dropped file or with nothing. The button wraps the call in an arrow function,
  // because passing `showImport` directly would hand it the click event as the file.
  const showImport = (file?: File) => setDialog({ name: 'import', file });

  return (
    <div className="flex flex-col gap-4 lg:h-full">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <SegmentedControl label="Compras" segments={VIEWS} value={view} onChange={onChangeView} />
        {view === 'orders' && (
          <div className="ml-auto flex gap-2">
            <Button icon={Sparkles} onClick={() => setDialog({ name: 'replenish' })}>
              Reposição Inteligente
            </Button>
            <Button variant="primary" icon={Plus} onClick={() => setDialog({ name: 'order' })}>
              Novo Pedido
            </Button>
          </div>
        )}
      </div>
      {view === 'orders' && (
        <LoadedWithWarning request={orders} failure="Erro ao carregar pedidos de compra">
          {({ orders: listed, total, limit }) => (
            <>
              <PurchaseOrders
                orders={listed}
                onEdit={(orderId) => setDialog({ name: 'order', orderId })}
                onReceive={(orderId) => setDialog({ name: 'receive', orderId })}
              />
              <Pagination page={page} pageCount={Math.ceil(total / limit)} onChange={setPage} />
            </>
          )}
        </LoadedWithWarning>
      )}
      {view === 'nfe' && (
        <DropZone
          title="Importar Nota XML"
          description="Arraste o arquivo XML da NF-e para efetuar o parseamento das tributações brasileiras e dar entrada física dos insumos."
          onDrop={showImport}
        >
          <Button variant="primary" onClick={() => showImport()}>
            Selecionar Arquivo XML
          </Button>
        </DropZone>
      )}
      {view === 'manual' && <QuickEntry draft={quickEntry} onChange={onChangeQuickEntry} />}
      {view === 'suppliers' && <Suppliers />}

      {dialog?.name === 'order' && <PurchaseOrderModal orderId={dialog.orderId} {...dialogProps} />}
      {dialog?.name === 'receive' && <ReceiveOrderModal orderId={dialog.orderId} {...dialogProps} />}
      {dialog?.name === 'replenish' && <ReplenishmentSuggestionModal {...dialogProps} />}
      {dialog?.name === 'import' && (
        <ImportNFeModal
          file={dialog.file}
          onClose={dialogProps.onClose}
          // The goods usually arrive together with the invoice, so the dialog for receiving them opens next.
          onSuccess={({ id }) => {
            // The view changes as well, so the list of orders is behind the next dialog and its
            // request becomes active.
            onChangeView('orders');
            // Replaces the import dialog, so no separate close is needed. Calling `onClose` after
            // this would set the state to null and close the receiving dialog again.
            setDialog({ name: 'receive', orderId: id });
          }}
        />
      )}
    </div>
  );
}
