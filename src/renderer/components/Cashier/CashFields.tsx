import { takeFocus } from '@renderer/lib/take-focus';
import { Field, MoneyInput, Select, TextArea, TextInput } from '@renderer/ui';
import type { CashCategory, CountedMoney } from '@shared/channels/cash';
import { sumMoney } from '@shared/utils/money';
import type { KeyboardEvent } from 'react';

import { Total } from '../Orders/Amounts';

/** The input for all actions on the register. Each action uses only some of the fields. */
export interface CashEntries {
  amount: number | null;
  categoryId: number | null;
  description: string;
  counted: CountedMoney;
  notes: string;
}

export const NO_ENTRIES: CashEntries = {
  amount: null,
  categoryId: null,
  description: '',
  counted: { countedCash: 0, countedCard: 0, countedPix: 0 },
  notes: '',
};

interface CashFieldsProps {
  entries: CashEntries;
  categories: CashCategory[];
  onEnter: (changes: Partial<CashEntries>) => void;
}

export const FloatField = ({ entries, onEnter }: CashFieldsProps) => (
  <Field label="Fundo de Troco (R$)" hint="Informe quanto em dinheiro há na gaveta no momento da abertura.">
    <MoneyInput ref={takeFocus} size="lg" nullable value={entries.amount} onChange={(amount) => onEnter({ amount })} />
  </Field>
);

export const MovementFields = ({ entries, categories, onEnter }: CashFieldsProps) => (
  <>
    <Field label="Valor (R$)">
      <MoneyInput
        ref={takeFocus}
        size="lg"
        nullable
        value={entries.amount}
        onChange={(amount) => onEnter({ amount })}
      />
    </Field>
    <Field label="Categoria">
      <Select
        value={entries.categoryId}
        onChange={(categoryId) => onEnter({ categoryId })}
        options={[
          { value: null, label: 'Selecione...' },
          ...categories.map(({ id, name }) => ({ value: id, label: name })),
        ]}
      />
    </Field>
    <Field label="Descrição">
      <TextInput
        value={entries.description}
        onChange={(description) => onEnter({ description })}
        placeholder="Ex: Compra de Gás"
      />
    </Field>
  </>
);

const COUNTED = [
  { name: 'countedCash', label: 'Dinheiro em Mãos (R$)' },
  { name: 'countedCard', label: 'Cartão (R$)' },
  { name: 'countedPix', label: 'Pix (R$)' },
] as const;

/**
 * Moves the focus to the next field on Enter. Normally, Enter would submit the form and close the register before all
 * sums are entered.
 */
function focusNextField(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  const fields = [...event.currentTarget.form!.querySelectorAll<HTMLElement>('input, textarea')];
  fields[fields.indexOf(event.currentTarget) + 1]!.focus();
}

export const CountFields = ({ entries: { counted, notes }, onEnter }: CashFieldsProps) => (
  <>
    {COUNTED.map(({ name, label }, index) => (
      <Field key={name} label={label}>
        <MoneyInput
          ref={index === 0 ? takeFocus : undefined}
          onKeyDown={focusNextField}
          nullable
          value={counted[name] || null}
          onChange={(reais) => onEnter({ counted: { ...counted, [name]: reais ?? 0 } })}
        />
      </Field>
    ))}
    <Total
      label="Total Informado:"
      reais={sumMoney(Object.values(counted))}
      className="bg-sunken rounded-lg px-4 py-3"
    />
    <Field label="Observações">
      <TextArea
        rows={2}
        value={notes}
        onChange={(typed) => onEnter({ notes: typed })}
        placeholder="Ex: Diferença de R$ 0,50 por falta de troco..."
      />
    </Field>
  </>
);
