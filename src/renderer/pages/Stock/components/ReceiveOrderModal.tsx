import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { cn, orToast, useIpc, useRequest } from '@renderer/lib';
import { requestIds } from '@renderer/lib/request-ids';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import {
  Button,
  Cell,
  Field,
  HeadCell,
  NumberInput,
  TableFrame,
  TableHead,
  TableRow,
  toast,
  usePending,
} from '@renderer/ui';
import type { PurchaseOrderDetails } from '@shared/channels/purchase';
import { IpcChannel } from '@shared/types/ipc.types';
import { formatTypedMoney } from '@shared/utils/money';
import { formatDecimal, pendingQuantity, roundQuantity, roundUnitCost, unitsIn } from '@shared/utils/stock';
import { CopyCheck, Link, TriangleAlert } from 'lucide-react';
import { useState } from 'react';

import { formatUnitCost } from '../unit-cost';
import { CostInput } from './CostInput';

type Line = PurchaseOrderDetails['items'][number];
/** Maps the id of an order's line to the value that staff have typed for it. Unchanged lines have no entry. */
type Typed<Value> = Record<number, Value>;

interface TypedValues {
  quantity?: number;
  cost?: number;
}
const hasTyped = ({ quantity, cost }: TypedValues): boolean => quantity !== undefined || cost !== undefined;

interface ReceiveOrderModalProps {
  orderId: number;
  onClose: () => void;
  onSuccess: () => unknown;
}

/** Records a supplier's delivery and updates the stock. The delivery may contain only a part of the order. */
export function ReceiveOrderModal({ orderId, onClose, onSuccess }: ReceiveOrderModalProps) {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);
  const stored = useRequest(IpcChannel.PURCHASE_GET, [orderId]);
  const [quantities, setQuantities] = useState<Typed<number>>({});
  /** A line's cost is null if staff have emptied its field. `save` then sends the cost from the order. */
  const [costs, setCosts] = useState<Typed<number | null>>({});
  const [requestIdOf] = useState(requestIds);
  const [showsErrors, setShowsErrors] = useState(false);

  const arriving = (line: Line) => quantities[line.id] ?? pendingQuantity(line);
  const costOf = ({ id, unitCost }: Line) => (costs[id] === undefined ? unitCost : costs[id]);

  async function save() {
    setShowsErrors(true);
    const { items: lines, updatedAt } = stored.data!;
    if (lines.some((line) => arriving(line) > pendingQuantity(line))) return;
    const warning = warningAbout(lines.filter((line) => arriving(line) > 0));
    if (
      warning &&
      !(await confirm({ ...warning, confirmText: 'Receber Assim Mesmo', cancelText: 'Voltar', variant: 'warning' }))
    )
      return;
    const receipt = {
      id: orderId,
      updatedAt,
      items: lines.map((line) => ({
        id: line.id,
        quantityReceived: arriving(line),
        unitCost: costOf(line) ?? line.unitCost,
      })),
    };
    const request = invoke(IpcChannel.PURCHASE_RECEIVE, { ...receipt, requestId: requestIdOf(receipt) });
    if (!(await orToast(request, 'Erro ao registrar recebimento'))) return;
    toast.success('Recebimento registrado e estoque atualizado com sucesso!');
    onClose();
    await onSuccess();
  }

  /** Converts a line to the stock unit, with what staff have typed for it so far, unless they typed it in that unit. */
  async function convert(line: Line, perUnit: number, typedUnit: string) {
    const conversion = { id: orderId, lineId: line.id, perUnit, updatedAt: stored.data!.updatedAt };
    const request = invoke(IpcChannel.PURCHASE_CONVERT_LINE, conversion);
    if (!(await orToast(request, 'Erro ao converter a unidade'))) return;
    if (typedUnit === line.unit) {
      setQuantities(({ [line.id]: quantity, ...others }) =>
        quantity === undefined ? others : { ...others, [line.id]: roundQuantity(quantity * perUnit) },
      );
      setCosts(({ [line.id]: cost, ...others }) =>
        cost === undefined ? others : { ...others, [line.id]: cost && roundUnitCost(cost / perUnit) },
      );
    }
    await stored.reload();
  }

  return (
    <RecordDialog
      size="xl"
      title="Confirmar Recebimento de Mercadorias"
      needs={[stored]}
      failure="Erro ao carregar dados do pedido."
      submitLabel="Confirmar Entrada"
      savingLabel="Confirmando..."
      onClose={onClose}
      closeOnEscape={Object.keys({ ...quantities, ...costs }).length === 0}
      onSubmit={save}
    >
      {() => (
        <>
          <div className="mb-4 flex flex-wrap items-center justify-between gap-3">
            <div>
              <p className="text-muted text-sm font-semibold">Pedido de Compra</p>
              <p className="text-lg font-bold">
                #{orderId} - Fornecedor: {stored.data!.supplier?.name}
              </p>
            </div>
            <Button icon={CopyCheck} onClick={() => setQuantities({})}>
              Copiar Saldo Pendente de Tudo
            </Button>
          </div>
          <TableFrame label="Itens do pedido">
            <TableHead>
              <HeadCell className="w-full">Item / Insumo</HeadCell>
              <HeadCell>Unidade</HeadCell>
              <HeadCell align="right">Pedida</HeadCell>
              <HeadCell align="right">Já Recebida</HeadCell>
              <HeadCell>Recebendo Agora</HeadCell>
              <HeadCell>Custo Unitário Final</HeadCell>
            </TableHead>
            <tbody>
              {stored.data!.items.map((line) => (
                <LineRow
                  key={line.id}
                  line={line}
                  quantity={arriving(line)}
                  showsErrors={showsErrors}
                  onQuantity={(quantity) => setQuantities((last) => ({ ...last, [line.id]: quantity }))}
                  cost={costOf(line)}
                  onCost={(cost) => setCosts((last) => ({ ...last, [line.id]: cost }))}
                  typed={{ quantity: quantities[line.id], cost: costs[line.id] ?? undefined }}
                  onConvert={convert}
                />
              ))}
            </tbody>
          </TableFrame>
        </>
      )}
    </RecordDialog>
  );
}

const isInOtherUnit = ({ product, unit }: Line): boolean => product !== null && unitsIn(unit, product.stockUnit) !== 1;

/** Returns a warning that staff must confirm before the goods are booked. Undefined if nothing seems wrong. */
function warningAbout(lines: Line[]): { title: string; description: string } | undefined {
  const unconverted = lines.filter(isInOtherUnit).map(({ itemName }) => itemName);
  if (unconverted.length > 0) {
    return {
      title: 'Receber sem converter a unidade?',
      description: `O pedido e o estoque usam unidades diferentes em: ${unconverted.join(', ')}. Volte e use "Converter", ou o estoque ficará errado.`,
    };
  }
  if (lines.length === 0 || lines.some(({ productId }) => productId !== null)) return undefined;
  return {
    title: 'Receber sem mudar o estoque?',
    description: 'Nenhum item recebido está vinculado ao estoque. Para vincular, volte e importe a nota de novo.',
  };
}

interface LineRowProps {
  line: Line;
  quantity: number;
  /** True once staff have tried to book the goods: only then wrong quantities are marked. */
  showsErrors: boolean;
  onQuantity: (quantity: number) => void;
  cost: number | null;
  onCost: (cost: number | null) => void;
  /** What staff have typed for this line. */
  typed: TypedValues;
  onConvert: (line: Line, perUnit: number, typedUnit: string) => Promise<void>;
}

function LineRow({ line, quantity, showsErrors, onQuantity, cost, onCost, typed, onConvert }: LineRowProps) {
  const { itemName, unit, quantityOrdered, quantityReceived } = line;
  const isLinked = line.productId !== null;
  const pending = pendingQuantity(line);
  return (
    <TableRow className={cn(!isLinked && 'bg-sunken text-muted')}>
      <Cell className="min-w-56">
        <p className="font-semibold">{itemName}</p>
        <p className="text-muted flex items-center gap-1.5 text-sm">
          {isLinked ? (
            <Link aria-hidden className="text-success size-4 shrink-0" />
          ) : (
            <TriangleAlert aria-hidden className="text-warning size-4 shrink-0" />
          )}
          {isLinked ? 'Vinculado ao Estoque' : 'Não Vinculado (Estoque não será alterado)'}
        </p>
        {isInOtherUnit(line) && (
          <OtherUnit
            line={line}
            stockUnit={line.product!.stockUnit}
            typed={typed}
            onConvert={(perUnit, typedUnit) => onConvert(line, perUnit, typedUnit)}
          />
        )}
      </Cell>
      <Cell>{unit}</Cell>
      <Cell align="right">{formatDecimal(quantityOrdered)}</Cell>
      <Cell align="right">{formatDecimal(quantityReceived)}</Cell>
      <Cell>
        <Field
          label={`Recebendo agora de ${itemName}`}
          hideLabel
          error={showsErrors && quantity > pending ? `No máximo ${formatDecimal(pending)}` : undefined}
          className="w-32"
        >
          <NumberInput
            decimals={4}
            unit={unit}
            hideUnit
            min={0}
            value={quantity}
            onChange={onQuantity}
            disabled={!isLinked}
          />
        </Field>
      </Cell>
      <Cell className="min-w-40">
        <CostInput
          nullable
          placeholder={formatTypedMoney(line.unitCost)}
          aria-label={`Custo unitário de ${itemName}`}
          value={cost}
          onChange={onCost}
          disabled={!isLinked}
        />
      </Cell>
    </TableRow>
  );
}

interface OtherUnitProps {
  line: Line;
  stockUnit: string;
  typed: TypedValues;
  onConvert: (perUnit: number, typedUnit: string) => Promise<void>;
}

/**
 * Warns that a line's unit isn't the stock unit, and asks how to convert it. Otherwise, two boxes would become two
 * bottles. If staff have typed something already, also asks in which unit, and shows the result for both.
 */
function OtherUnit({ line, stockUnit, typed, onConvert }: OtherUnitProps) {
  const { unit, unitCost } = line;
  const [perUnit, setPerUnit] = useState(() => unitsIn(unit, stockUnit) ?? 0);
  const [converting, convert] = usePending((typedUnit: string) => onConvert(perUnit, typedUnit));
  const isDisabled = converting || perUnit <= 0;
  const resultIf = (typedUnit: string) => {
    const factor = typedUnit === unit ? perUnit : 1;
    const quantity = typed.quantity === undefined ? pendingQuantity(line) * perUnit : typed.quantity * factor;
    const cost = typed.cost === undefined ? unitCost / perUnit : typed.cost / factor;
    return `${formatDecimal(quantity)} ${stockUnit} a ${formatUnitCost(cost)}`;
  };
  return (
    <div className="tint-warning tinted mt-1 rounded-md border p-2 text-sm">
      <p className="font-semibold">
        O pedido está em {unit}, e o estoque em {stockUnit}.
      </p>
      <div className="mt-1.5 flex items-center gap-2">
        <span className="whitespace-nowrap">1 {unit} =</span>
        <NumberInput
          aria-label={`Quantos ${stockUnit} há em 1 ${unit}`}
          decimals={4}
          min={0}
          unit={stockUnit}
          value={perUnit}
          onChange={setPerUnit}
          className="w-28"
        />
        {!hasTyped(typed) && (
          <Button size="sm" onClick={() => convert(unit)} disabled={isDisabled}>
            Converter
          </Button>
        )}
      </div>
      {hasTyped(typed) && (
        <div className="mt-1.5 flex flex-col items-start gap-1.5">
          <p>
            Você digitou em {unit} ou em {stockUnit}?
          </p>
          {[unit, stockUnit].map((typedUnit) => (
            <Button key={typedUnit} size="sm" onClick={() => convert(typedUnit)} disabled={isDisabled}>
              Em {typedUnit}
              {perUnit > 0 && `: ${resultIf(typedUnit)}`}
            </Button>
          ))}
        </div>
      )}
    </div>
  );
}
