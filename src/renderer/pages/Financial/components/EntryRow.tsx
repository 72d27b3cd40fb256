import { cn, formatCurrency } from '@renderer/lib';
import { Badge, Cell, IconButton, TableRow } from '@renderer/ui';
import type { FinancialEntry } from '@shared/channels/financial';
import { formatDay } from '@shared/utils/dates';
import { ArrowDownLeft, ArrowUpRight, CircleCheck, ChevronDown, Clock, Pencil, Trash2, Undo2 } from 'lucide-react';

import { EntryDetails } from './EntryDetails';

interface EntryRowProps {
  entry: FinancialEntry;
  isOpen: boolean;
  onToggle: () => void;
  /** Undefined if the entry can't be edited. The row then has no edit button. */
  onEdit?: () => unknown;
  /** Marks a payout as received, or as pending again. Undefined for other entries. */
  onMark?: () => unknown;
  onDelete?: () => unknown;
}

export function EntryRow({ entry, isOpen, onToggle, onEdit, onMark, onDelete }: EntryRowProps) {
  const { type, description, dueDate, status, netAmount, integrationId } = entry;
  const isIncome = type === 'receivable';
  const Icon = isIncome ? ArrowDownLeft : ArrowUpRight;
  return (
    <>
      <TableRow onClick={onToggle} className={cn('hover:bg-sunken cursor-pointer', isOpen && 'bg-sunken')}>
        <Cell className="max-sm:hidden">
          <span
            className={cn(
              'tinted flex size-9 items-center justify-center rounded-md border',
              isIncome ? 'tint-success' : 'tint-danger',
            )}
          >
            <Icon aria-hidden className="size-5" />
            <span className="sr-only">{isIncome ? 'Receber' : 'Pagar'}</span>
          </span>
        </Cell>
        <Cell className="font-semibold">
          {description} {integrationId === 'ifood' && <Badge tone="danger">iFood</Badge>}
        </Cell>
        <Cell>{formatDay(dueDate.slice(0, 10))}</Cell>
        <Cell className="max-sm:hidden">
          {status === 'pending' && (
            <Badge tone="warning" icon={Clock}>
              Pendente
            </Badge>
          )}
          {status === 'paid' && (
            <Badge tone="success" icon={CircleCheck}>
              Efetivado
            </Badge>
          )}
        </Cell>
        <Cell align="right" className={cn('font-bold', isIncome ? 'text-success' : 'text-danger')}>
          {formatCurrency(netAmount)}
        </Cell>
        {/* Clicks on the buttons in this cell must not also open the row's details. */}
        <Cell align="right" onClick={(event) => event.stopPropagation()} className="cursor-default">
          <span className="inline-flex items-center">
            {onEdit && <IconButton icon={Pencil} label="Editar" onClick={onEdit} />}
            {onMark && (
              <IconButton
                icon={status === 'paid' ? Undo2 : CircleCheck}
                label={status === 'paid' ? 'Marcar como pendente' : 'Marcar como recebido'}
                onClick={onMark}
              />
            )}
            {onDelete && <IconButton icon={Trash2} label="Excluir" variant="danger" onClick={onDelete} />}
            <IconButton
              icon={ChevronDown}
              label={isOpen ? 'Fechar detalhes' : 'Ver detalhes'}
              aria-expanded={isOpen}
              onClick={onToggle}
              className={cn(isOpen && 'rotate-180')}
            />
          </span>
        </Cell>
      </TableRow>
      {isOpen && (
        <TableRow>
          <Cell colSpan={6} className="bg-canvas p-5">
            <EntryDetails entry={entry} />
          </Cell>
        </TableRow>
      )}
    </>
  );
}
