import { Checkbox, EmptyState, NumberInput } from '@renderer/ui';
import { CircleCheckBig } from 'lucide-react';

import type { BillItemSelection } from '../bill-selection';
import type { useBillSelection } from '../useBillSelection';
import { BillItemRow } from './BillItemRow';

interface BillItemsProps {
  selection: ReturnType<typeof useBillSelection>;
  onReturn: (item: BillItemSelection) => void;
}

const MOST_PEOPLE = 20;

/** Lists the unpaid items of the bill. Staff select the items to pay, or divide the bill equally among the guests. */
export function BillItems({ selection: { items, people, ...selection }, onReturn }: BillItemsProps) {
  if (items.length === 0) {
    return <EmptyState icon={CircleCheckBig} title="Tudo Pago!" description="Nenhum item restante nesta mesa." />;
  }
  const selected = items.filter((item) => item.selected).length;
  return (
    <>
      <div className="bg-surface border-line sticky -top-5 z-5 flex flex-wrap items-center justify-between gap-x-4 border-b">
        <Checkbox
          label="Todos os itens"
          checked={selected === items.length}
          indeterminate={selected > 0 && selected < items.length}
          onChange={selection.selectAll}
        />
        <div className="flex items-center gap-2 py-1 text-sm">
          <span aria-hidden>Dividir por</span>
          <NumberInput
            stepper
            aria-label="Dividir a conta por quantas pessoas"
            min={1}
            max={MOST_PEOPLE}
            value={people}
            onChange={selection.share}
          />
          <span aria-hidden>pessoa(s)</span>
        </div>
      </div>
      <ul className="divide-line divide-y">
        {items.map((item) => (
          <BillItemRow key={item.id} item={item} onChange={selection.changeItem} onReturn={onReturn} />
        ))}
      </ul>
    </>
  );
}
