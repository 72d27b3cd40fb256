import { CashierActionModal } from '@renderer/components/Cashier/CashierActionModal';
import { tellOfClosedRegister, useCashRegister } from '@renderer/components/Cashier/useCashRegister';
import { ErrorBoundary } from '@renderer/components/shared/ErrorBoundary';
import { orReason, orToast, useIpc } from '@renderer/lib';
import { Button, Notice, toast } from '@renderer/ui';
import type { TableDetails, TableSummary } from '@shared/channels/tables';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';
import { useNavigate } from 'react-router';

import { SplitBillModal } from './SplitBillModal';
import { TableCloseBillModal } from './TableCloseBillModal';
import { TableDetailModal } from './TableDetailModal';
import { TransferTableModal } from './TransferTableModal';

interface OpenTableProps {
  table: TableDetails;
  tables: TableSummary[];
  serviceFeePercent: number;
  /** Loads this table and the list of tables again. */
  onChanged: () => Promise<unknown>;
  /** Closes the table's dialog and any dialog above it, for example when staff press Escape. */
  onLeave: () => void;
}

/** The dialog with one table's bill, and the dialogs that its buttons open. */
export function OpenTable({ table, tables, serviceFeePercent, onChanged, onLeave }: OpenTableProps) {
  const { invoke } = useIpc();
  const navigate = useNavigate();
  const [dialog, setDialog] = useState<'closeBill' | 'transfer' | 'split' | 'register' | null>(null);
  const closeDialog = () => setDialog(null);
  const { number, orders } = table;
  const cash = useCashRegister();

  function addOrder() {
    if (cash.canSell) return navigate(`/pos?table=${number}&origin=/tables&mode=table`);
    tellOfClosedRegister();
    setDialog('register');
  }

  /**
   * Loads the tables again before the dialog opens, because the bill and the free tables may have changed meanwhile.
   */
  async function openUpToDate(name: 'closeBill' | 'transfer') {
    await onChanged();
    setDialog(name);
  }

  async function print() {
    if (orders.length === 0) return toast.error('Nenhum pedido para imprimir');
    const id = `bill-${number}`;
    toast.info(`Imprimindo conta da mesa ${number}...`, { id });
    // Loads the orders again, because a waiter may have added one since the table was opened.
    const printing = invoke(IpcChannel.TABLES_GET_ORDERS, number).then((current) =>
      invoke(IpcChannel.PRINTER_PRINT_TABLE_BILL, { tableNumber: number, orders: current }),
    );
    if (await orToast(printing, 'Erro ao imprimir conta', { id })) {
      toast.success('Conta enviada para a impressora!', { id });
    }
  }

  async function release() {
    const change = { tableId: table.id, status: 'available' } as const;
    if (!(await orToast(invoke(IpcChannel.TABLES_UPDATE_STATUS, change), 'Erro ao liberar mesa'))) return;
    toast.success('Mesa liberada!');
    onLeave();
  }

  async function transfer(toTableNumber: number) {
    const move = { fromTableNumber: number, toTableNumber };
    if (!(await orReason(invoke(IpcChannel.TABLES_TRANSFER, move), 'Erro na transferência'))) return;
    toast.success(`Pedidos transferidos para a Mesa ${toTableNumber}`);
    onLeave();
  }

  const listed = tables.find(({ id }) => id === table.id);
  const isOutdated = listed && (listed.activeOrderCount !== orders.length || listed.totalAmount !== table.totalAmount);
  const notice = isOutdated && (
    <Notice
      tone="warning"
      className="mb-4 py-2"
      action={
        <Button size="sm" onClick={onChanged}>
          Atualizar
        </Button>
      }
    >
      A conta desta mesa mudou.
    </Notice>
  );

  return (
    <ErrorBoundary>
      <TableDetailModal
        table={table}
        notice={notice}
        onClose={onLeave}
        onAddOrder={addOrder}
        onCloseBill={() => openUpToDate('closeBill')}
        onTransfer={() => openUpToDate('transfer')}
        onSplitBill={() => setDialog('split')}
        onPrint={print}
        onSetAvailable={release}
        onSuccess={onChanged}
      />
      {dialog === 'closeBill' && (
        <TableCloseBillModal
          table={table}
          notice={notice}
          serviceFeePercent={serviceFeePercent}
          onClose={closeDialog}
          onEscape={onLeave}
          onSuccess={onChanged}
        />
      )}
      {dialog === 'transfer' && (
        <TransferTableModal
          table={table}
          tables={tables}
          onClose={closeDialog}
          onEscape={onLeave}
          onConfirm={transfer}
        />
      )}
      {dialog === 'register' && <CashierActionModal type="open" onClose={closeDialog} onSuccess={cash.reload} />}
      {dialog === 'split' && <SplitBillModal table={table} onClose={closeDialog} onEscape={onLeave} />}
    </ErrorBoundary>
  );
}
