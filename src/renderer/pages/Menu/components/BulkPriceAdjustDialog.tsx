import { cn, formatCurrency } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import {
  Badge,
  Button,
  Cell,
  Dialog,
  Field,
  HeadCell,
  Notice,
  NumberInput,
  SegmentedControl,
  Select,
  TableFrame,
  TableHead,
  TableRow,
  toast,
} from '@renderer/ui';
import type { Product } from '@shared/types/records';
import { Check } from 'lucide-react';

import { showSuccess } from '../../../components/Menu/notices';
import {
  adjustProduct,
  CHANNEL_LABELS,
  possibleTargets,
  type PriceAdjustment,
  priceAt,
  SALES_CHANNELS,
  type SalesChannel,
  simulate,
  withMode,
  withSource,
} from '../bulk-prices';
import { useQuickEditStore } from '../quick-edits';

export interface BulkPriceAdjustDialogProps {
  products: readonly Product[];
  scope: { categoryName: string; isSearched: boolean } | { selectedCount: number };
  adjustment: PriceAdjustment;
  onChange: (adjustment: PriceAdjustment) => void;
  onApplied: () => void;
  onClose: () => void;
}

const MODES = [
  { value: 'adjust', label: 'Reajustar Valores (+ / -)' },
  { value: 'equalize', label: 'Igualar Preços (=)' },
] as const;
const DIRECTIONS = [
  { value: 'increase', label: 'Aumentar (+)' },
  { value: 'decrease', label: 'Diminuir (-)' },
] as const;
const FORMATS = [
  { value: 'percentage', label: 'Porcentagem (%)' },
  { value: 'fixed', label: 'Valor Fixo (R$)' },
] as const;

/** Changes many prices at once. Like all quick edits, they are only stored when staff press "Salvar" on the page. */
export function BulkPriceAdjustDialog({
  products: stored,
  scope,
  adjustment,
  onChange,
  onApplied,
  onClose,
}: BulkPriceAdjustDialogProps) {
  const confirm = useConfirmStore((store) => store.confirm);
  const { pendingChanges, editProducts } = useQuickEditStore();
  // The adjustment starts from the prices that the page shows, even if they aren't saved yet.
  const products = stored.map((product) => ({ ...product, ...pendingChanges.get(product.id) }));
  const { mode, source, targets, direction, format, value } = adjustment;
  const set = (change: Partial<PriceAdjustment>) => onChange({ ...adjustment, ...change });
  const candidates = possibleTargets(adjustment);
  const allChosen = targets.length === candidates.length;
  const adjusts = mode === 'adjust';

  async function apply() {
    if (targets.length === 0) return toast.error('Selecione ao menos um destino para aplicar os preços.');
    if (adjusts && !(value && value > 0)) return toast.error('Informe um valor numérico válido maior que zero.');
    if (!(await confirm(describeQuestion(adjustment, describeProducts(products.length, scope))))) return;
    editProducts(products.map((product) => [product.id, adjustProduct(product, adjustment)]));
    showSuccess(
      `Preços ${adjusts ? 'reajustados' : 'igualados'} em memória! Clique em "Salvar" no topo da lista para persistir.`,
    );
    onApplied();
  }

  return (
    <Dialog
      title={
        <span className="flex flex-wrap items-center gap-x-3 gap-y-1">
          Reajuste de Preços em Lote
          <Badge tone="brand" className="max-w-full">
            <span className="truncate">
              {'categoryName' in scope ? `Categoria: ${scope.categoryName}` : `${scope.selectedCount} selecionados`}
            </span>
          </Badge>
        </span>
      }
      description="Configure a origem dos preços e os canais de destino onde as alterações serão aplicadas."
      size="lg"
      onClose={onClose}
      onSubmit={apply}
      footer={
        <>
          <p className="text-muted mr-auto min-w-0 basis-60 self-center text-sm max-sm:w-full max-sm:flex-none!">
            {targets.length > 0
              ? `Destinos afetados: ${targets.map((channel) => CHANNEL_LABELS[channel].short).join(', ')}`
              : 'Nenhum canal de destino selecionado'}
          </p>
          <Button onClick={onClose}>Cancelar</Button>
          <Button variant="primary" type="submit" disabled={targets.length === 0 || (adjusts && !(value && value > 0))}>
            {adjusts ? 'Aplicar Reajuste' : 'Confirmar Igualação'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <SegmentedControl
          label="O que fazer com os preços"
          fullWidth
          segments={MODES}
          value={mode}
          onChange={(next) => onChange(withMode(adjustment, next))}
        />

        <div className="grid gap-4 sm:grid-cols-[2fr_3fr]">
          <Field label="Preço de Origem (Base de Cálculo)">
            <Select
              options={SALES_CHANNELS.map((channel) => ({ value: channel, label: CHANNEL_LABELS[channel].source }))}
              value={source}
              onChange={(channel) => onChange(withSource(adjustment, channel))}
            />
          </Field>
          <fieldset>
            <div className="mb-1.5 flex items-center justify-between gap-2 text-sm font-semibold">
              <legend className="contents">Canais de Destino (Onde Aplicar)</legend>
              <button
                type="button"
                className="touch-area text-brand"
                onClick={() => set({ targets: allChosen ? [] : candidates })}
              >
                {allChosen ? 'Desmarcar Todos' : 'Marcar Todos'}
              </button>
            </div>
            <div className="flex gap-2">
              {SALES_CHANNELS.map((channel) => (
                <TargetButton
                  key={channel}
                  channel={channel}
                  isSource={!candidates.includes(channel)}
                  chosen={targets.includes(channel)}
                  onChange={(chosen) =>
                    set({ targets: chosen ? [...targets, channel] : targets.filter((each) => each !== channel) })
                  }
                />
              ))}
            </div>
          </fieldset>
        </div>

        {adjusts ? (
          <fieldset className="border-line rounded-lg border p-4">
            <legend className="px-1 font-bold">Parâmetros do Reajuste</legend>
            <div className="grid gap-4 sm:grid-cols-3">
              <Field label="Tipo de Reajuste">
                <Select options={DIRECTIONS} value={direction} onChange={(next) => set({ direction: next })} />
              </Field>
              <Field label="Formato">
                <Select options={FORMATS} value={format} onChange={(next) => set({ format: next })} />
              </Field>
              <Field label={format === 'percentage' ? 'Valor (%)' : 'Valor (R$)'}>
                <NumberInput
                  nullable
                  min={0.01}
                  step={0.01}
                  decimals={2}
                  placeholder={format === 'percentage' ? 'Ex: 10' : 'Ex: 5,00'}
                  value={value}
                  onChange={(next) => set({ value: next })}
                />
              </Field>
            </div>
          </fieldset>
        ) : (
          <Notice title="Modo de Igualação">
            O preço de <strong>{CHANNEL_LABELS[source].short}</strong> será copiado diretamente para os destinos
            selecionados.
          </Notice>
        )}

        <Simulation product={products[0]} adjustment={adjustment} />
      </div>
    </Dialog>
  );
}

interface TargetButtonProps {
  channel: SalesChannel;
  isSource: boolean;
  chosen: boolean;
  onChange: (chosen: boolean) => void;
}

function TargetButton({ channel, isSource, chosen, onChange }: TargetButtonProps) {
  return (
    <Button
      aria-pressed={chosen}
      disabled={isSource}
      icon={chosen ? Check : undefined}
      className={`min-w-0 flex-1 px-2 ${chosen ? 'border-brand bg-brand/10 text-brand' : ''}`}
      onClick={() => onChange(!chosen)}
    >
      {CHANNEL_LABELS[channel].short}
      {isSource && ' (Origem)'}
    </Button>
  );
}

const NO_PRICES = { price: 0, ifoodPrice: null, ninefoodPrice: null };

function Simulation({ product, adjustment }: { product: Product | undefined; adjustment: PriceAdjustment }) {
  const { source } = adjustment;
  const prices = product ?? NO_PRICES;
  return (
    <section aria-label="Simulação">
      <div className="mb-2 flex flex-wrap items-baseline justify-between gap-x-4">
        <h3 className="min-w-0 truncate font-bold">Simulação: {product?.name}</h3>
        <p className="text-muted">
          Base ({CHANNEL_LABELS[source].short}): {formatCurrency(priceAt(source, prices))}
        </p>
      </div>
      <TableFrame label="Preços antes e depois">
        <TableHead>
          <HeadCell>Canal</HeadCell>
          <HeadCell align="right">Preço Atual</HeadCell>
          <HeadCell align="right">Novo Preço</HeadCell>
          <HeadCell>Ação</HeadCell>
        </TableHead>
        <tbody>
          {simulate(prices, adjustment).map(({ channel, before, after, isChanged }) => (
            <TableRow key={channel} className={cn('*:h-11', isChanged ? 'bg-brand/8 font-semibold' : 'text-muted')}>
              <Cell>{CHANNEL_LABELS[channel].long}</Cell>
              <Cell align="right">{formatCurrency(before)}</Cell>
              <Cell align="right">{formatCurrency(after)}</Cell>
              <Cell>{isChanged ? 'Atualizar' : 'Sem alteração'}</Cell>
            </TableRow>
          ))}
        </tbody>
      </TableFrame>
      {product && (
        <p className="text-muted mt-2 text-sm">* Exemplo representativo calculado sobre o item selecionado.</p>
      )}
    </section>
  );
}

function describeQuestion({ mode, source, targets, direction, format, value }: PriceAdjustment, whom: string) {
  const from = CHANNEL_LABELS[source].long;
  const to = targets.map((channel) => CHANNEL_LABELS[channel].long).join(', ');
  if (mode === 'equalize') {
    return {
      title: 'Confirmar Igualação de Preços',
      description: `Confirmar igualar os preços em [${to}] usando como base o valor de [${from}] para ${whom}?`,
      confirmText: 'Igualar',
      variant: 'warning',
    } as const;
  }
  const change = direction === 'increase' ? 'aumento' : 'desconto';
  const amount = format === 'percentage' ? `${(value ?? 0).toLocaleString('pt-BR')}%` : formatCurrency(value ?? 0);
  return {
    title: 'Confirmar Reajuste',
    description: `Confirmar ${change} de ${amount} (calculado sobre ${from} e aplicado em [${to}]) para ${whom}?`,
    confirmText: 'Reajustar',
  } as const;
}

/**
 * Describes the products whose prices will change, for the confirmation question. After a search, these are only the
 * products found.
 */
function describeProducts(count: number, scope: BulkPriceAdjustDialogProps['scope']): string {
  if (!('categoryName' in scope)) return `${count} produtos selecionados`;
  const found = count === 1 ? 'o produto encontrado na' : `os ${count} produtos encontrados na`;
  return `${scope.isSearched ? found : 'todos os produtos da'} categoria "${scope.categoryName}"`;
}
