import { DayField } from '@renderer/components/shared/DayField';
import { cn, orToast, useIpc, useRequest } from '@renderer/lib';
import { dayAfter, today } from '@renderer/lib/periods';
import {
  Button,
  Cell,
  Checkbox,
  Dialog,
  EmptyState,
  ErrorState,
  HeadCell,
  LongTableBody,
  NumberInput,
  SegmentedControl,
  TableFrame,
  TableHead,
  TableRow,
  toast,
  usePending,
} from '@renderer/ui';
import type { ReplenishmentMode, ReplenishmentSuggestion } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { startOfDay } from '@shared/utils/dates';
import { formatDecimal } from '@shared/utils/stock';
import { CircleCheckBig, RefreshCw, TriangleAlert } from 'lucide-react';
import { useState } from 'react';

import { ProductSuppliersModal } from './ProductSuppliersModal';

const MODES = [
  { value: 'minimo', label: 'Motor 1: Por Estoque Mínimo' },
  { value: 'vendas', label: 'Motor 2: Itens Vendidos (Período)' },
] as const;

const DAYS_LOOKED_BACK = 30;

/** What staff have changed in the list of suggestions, by product id. */
interface Edits {
  quantities: Record<number, number>;
  selected: Record<number, boolean>;
}
const NO_EDITS: Edits = { quantities: {}, selected: {} };

interface ReplenishmentSuggestionModalProps {
  onClose: () => void;
  onSuccess: () => unknown;
}

/** Suggests which products to buy, and creates draft orders for the selected ones. */
export function ReplenishmentSuggestionModal({ onClose, onSuccess }: ReplenishmentSuggestionModalProps) {
  const { invoke } = useIpc();
  const [criterion, setCriterion] = useState<{ mode: ReplenishmentMode; startDate: string; endDate: string }>(() => ({
    mode: 'minimo',
    startDate: dayAfter(today(), -DAYS_LOOKED_BACK),
    endDate: today(),
  }));
  const { mode, startDate, endDate } = criterion;
  const period = {
    start: startOfDay(startDate).toISOString(),
    end: new Date(startOfDay(endDate, 1).getTime() - 1).toISOString(),
  };
  const suggestions = useRequest(IpcChannel.STOCK_REPLENISHMENT, [{ mode, ...(mode === 'vendas' && period) }]);
  const [edits, setEdits] = useState(NO_EDITS);
  const [chooseSupplierOf, setChooseSupplierOf] = useState<ReplenishmentSuggestion | null>(null);
  const [generating, generate] = usePending(createDrafts);

  const lines = (suggestions.data ?? []).map((line) => ({
    ...line,
    suggestedQuantity: edits.quantities[line.productId] ?? line.suggestedQuantity,
    isSelected: line.preferredSupplier !== null && (edits.selected[line.productId] ?? true),
  }));
  const selected = lines.filter(({ isSelected }) => isSelected);

  function show(change: Partial<typeof criterion>) {
    setCriterion({ ...criterion, ...change });
    setEdits(NO_EDITS);
  }

  async function recalculate() {
    await suggestions.reload();
    setEdits(NO_EDITS);
  }

  async function createDrafts() {
    const chosen = selected.map(({ productId, suggestedQuantity, unitCost }) => ({
      productId,
      quantity: suggestedQuantity,
      unitCost,
    }));
    const request = invoke(IpcChannel.PURCHASE_FROM_SUGGESTIONS, { suggestions: chosen });
    const drafts = await orToast(request, 'Erro ao gerar pedidos');
    if (!drafts) return;
    toast.success(`${drafts.length} rascunhos de pedidos de compra criados com sucesso!`);
    onClose();
    await onSuccess();
  }

  return (
    <Dialog
      size="xl"
      title="Sugestão de Reposição Inteligente"
      onClose={onClose}
      busy={generating}
      closeOnBackdrop={false}
      closeOnEscape={edits === NO_EDITS}
      footer={
        <>
          {lines.length > 0 && (
            <p className="text-muted mr-auto self-center">
              {selected.length} de {lines.length} itens selecionados para reposição.
            </p>
          )}
          <Button onClick={onClose} disabled={generating}>
            Cancelar
          </Button>
          <Button variant="primary" onClick={generate} disabled={generating || selected.length === 0}>
            {generating ? 'Gerando Pedidos...' : 'Gerar Rascunhos de Pedido'}
          </Button>
        </>
      }
    >
      <div className="mb-4 flex flex-wrap items-center gap-3">
        <SegmentedControl label="Critério" segments={MODES} value={mode} onChange={(value) => show({ mode: value })} />
        <div className="ml-auto flex items-center gap-2">
          {mode === 'vendas' && (
            <>
              Período:
              <DayField label="Início do período" value={startDate} onChange={(day) => show({ startDate: day })} />
              até
              <DayField label="Fim do período" value={endDate} onChange={(day) => show({ endDate: day })} />
            </>
          )}
          <Button icon={RefreshCw} onClick={recalculate}>
            Recalcular
          </Button>
        </div>
      </div>
      {suggestions.data ? (
        <Suggestions
          mode={mode}
          lines={lines}
          onSelect={(id, isSelected) => setEdits({ ...edits, selected: { ...edits.selected, [id]: isSelected } })}
          onQuantity={(id, quantity) => setEdits({ ...edits, quantities: { ...edits.quantities, [id]: quantity } })}
          onChooseSupplier={setChooseSupplierOf}
        />
      ) : suggestions.error ? (
        <ErrorState message="Erro ao carregar sugestões." onRetry={suggestions.reload} />
      ) : (
        <p className="text-muted py-16 text-center">Analisando histórico de vendas e limites mínimos...</p>
      )}
      {chooseSupplierOf && (
        <ProductSuppliersModal
          {...chooseSupplierOf}
          onClose={() => setChooseSupplierOf(null)}
          onChange={suggestions.reload}
        />
      )}
    </Dialog>
  );
}

interface SuggestionsProps {
  mode: ReplenishmentMode;
  lines: (ReplenishmentSuggestion & { isSelected: boolean })[];
  onSelect: (productId: number, isSelected: boolean) => void;
  onQuantity: (productId: number, quantity: number) => void;
  onChooseSupplier: (line: ReplenishmentSuggestion) => void;
}

const ROW_HEIGHT = 64;

function Suggestions({ mode, lines, onSelect, onQuantity, onChooseSupplier }: SuggestionsProps) {
  if (lines.length === 0) {
    return (
      <EmptyState
        icon={CircleCheckBig}
        title="Estoque Balanceado!"
        description="Nenhum item precisa de reposição no momento pelo critério selecionado."
      />
    );
  }
  return (
    <TableFrame label="Sugestões de compra" className="[&>table]:min-w-3xl [&>table]:table-fixed">
      <TableHead>
        <HeadCell className="w-26">Selecionar</HeadCell>
        <HeadCell>Insumo / Produto</HeadCell>
        <HeadCell align="right" className="w-32">
          Estoque Atual
        </HeadCell>
        <HeadCell align="right" className="w-24">
          Mínimo
        </HeadCell>
        <HeadCell className="w-40">Sugestão Compra</HeadCell>
        <HeadCell className="w-72">Fornecedor Preferencial</HeadCell>
      </TableHead>
      <LongTableBody rows={lines} rowKey={({ productId }) => productId} rowHeight={ROW_HEIGHT}>
        {(line, index) => (
          <TableRow
            data-index={index}
            style={{ height: ROW_HEIGHT }}
            className={cn('*:h-auto *:py-0', line.isSelected && 'bg-brand/8')}
          >
            <Cell>
              <Checkbox
                label={`Repor ${line.productName}`}
                hideLabel
                checked={line.isSelected}
                disabled={!line.preferredSupplier}
                onChange={(isSelected) => onSelect(line.productId, isSelected)}
              />
            </Cell>
            <Cell>
              <p className="truncate font-semibold" title={line.productName}>
                {line.productName}
              </p>
              {mode === 'vendas' && (
                <p className="text-muted text-sm">
                  Giro médio diário: {formatDecimal(line.avgDailySales ?? 0, 2)} / dia
                </p>
              )}
            </Cell>
            <Cell align="right" className="text-danger font-semibold">
              {formatDecimal(line.currentStock)} {line.stockUnit}
            </Cell>
            <Cell align="right">{formatDecimal(line.minStock)}</Cell>
            <Cell>
              <NumberInput
                aria-label={`Quantidade a comprar de ${line.productName}`}
                decimals={3}
                min={0}
                unit={line.stockUnit}
                value={line.suggestedQuantity}
                onChange={(quantity) => onQuantity(line.productId, Math.trunc(quantity))}
              />
            </Cell>
            <Cell>
              <Button
                variant="ghost"
                size="sm"
                onClick={() => onChooseSupplier(line)}
                className="-ml-3 max-w-full font-normal whitespace-normal"
              >
                {line.preferredSupplier ? (
                  <span className="truncate">{line.preferredSupplier.name}</span>
                ) : (
                  <span className="text-danger flex items-center gap-2 text-left">
                    <TriangleAlert aria-hidden className="size-4 shrink-0" />
                    Nenhum fornecedor padrão vinculado
                  </span>
                )}
              </Button>
            </Cell>
          </TableRow>
        )}
      </LongTableBody>
    </TableFrame>
  );
}
