import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { cn } from '@renderer/lib/cn';
import { Card, Field, NumberInput, Select, Switch, toast } from '@renderer/ui';
import type { IntegrationSettings } from '@shared/schemas/integrations';
import { PAYOUT_DEFAULTS, payoutNumber, type PayoutNumber } from '@shared/utils/payout-defaults';
import { useState } from 'react';

import type { Marketplace } from './marketplaces';

const PLANS = [
  { value: '4_weeks', label: 'Tradicional (4 Semanas)' },
  { value: '1_week', label: 'Semanal (1 Semana)' },
] as const;

interface PayoutCardProps {
  marketplace: Marketplace;
  settings: IntegrationSettings;
  /** Saves the change. Resolves to true if that worked. */
  onChange: (change: IntegrationSettings) => Promise<boolean>;
}

/**
 * The marketplace's fees for orders that are paid online, and the time until it pays the restaurant. Each change is
 * saved immediately.
 */
export function PayoutCard({ marketplace, settings, onChange }: PayoutCardProps) {
  async function save(change: IntegrationSettings) {
    if (!(await onChange(change))) toast.error('A configuração financeira não pôde ser salva. Tente de novo.');
  }

  const isOn = settings.autoLaunchReceivables === true;
  const isAnticipated = settings.anticipationEnabled === true;
  const field = (name: PayoutNumber) => ({ name, settings, onSave: save });
  return (
    <Card
      title="Configuração Financeira (Repasses)"
      description={`Ajuste as taxas e comissões cobradas ${marketplace.by} na sua unidade para calcular automaticamente o valor líquido a receber no fluxo de caixa.`}
    >
      <ToggleRow
        label="Contas a Receber Automático"
        sublabel="Lança a projeção líquida do repasse no financeiro ao finalizar o pedido online."
        checked={isOn}
        onChange={(autoLaunchReceivables) => void save({ autoLaunchReceivables })}
      />
      {/* Without a form, Enter wouldn't end the typing in a field, so the number wouldn't be saved. */}
      <form
        onSubmit={(event) => event.preventDefault()}
        inert={!isOn}
        className={cn('mt-5 grid gap-5 transition-opacity @md:grid-cols-2', !isOn && 'opacity-45')}
      >
        <Field label="Plano de Recebimento" className="@md:col-span-2">
          <Select
            options={PLANS}
            value={settings.payoutPlan || PAYOUT_DEFAULTS.payoutPlan}
            onChange={(payoutPlan) => void save({ payoutPlan })}
          />
        </Field>
        <PayoutField {...field('commissionFeePercent')} label="Taxa de Comissão (%)" />
        <PayoutField {...field('onlinePaymentFeePercent')} label="Taxa Pag. Online (%)" />
        <div className="border-line rounded-lg border p-4 @md:col-span-2">
          <div className="flex items-center justify-between gap-4 font-semibold">
            Antecipação de Recebíveis
            <Switch
              label="Antecipação de Recebíveis"
              checked={isAnticipated}
              onChange={(anticipationEnabled) => void save({ anticipationEnabled })}
            />
          </div>
          {isAnticipated && (
            <div className="mt-4 grid gap-5 @md:grid-cols-2">
              <PayoutField {...field('anticipationDays')} label="Dias p/ Receber" />
              <PayoutField {...field('anticipationFeePercent')} label="Taxa Extra (%)" />
            </div>
          )}
        </div>
      </form>
    </Card>
  );
}

interface PayoutFieldProps {
  name: PayoutNumber;
  label: string;
  settings: IntegrationSettings;
  onSave: (change: IntegrationSettings) => Promise<void>;
}

/** Saves the number only when the user leaves the field, so that a half-typed fee is never used. */
function PayoutField({ name, label, settings, onSave }: PayoutFieldProps) {
  const stored = payoutNumber(settings, name);
  const [typed, setTyped] = useState<number | null>();

  async function save(value: number | null) {
    if (value !== stored) await onSave({ [name]: String(value ?? '') });
    // If the user has typed another number while `value` was being saved, keep the new number.
    setTyped((last) => (last === value ? undefined : last));
  }

  return (
    <Field label={label}>
      <NumberInput
        nullable
        min={0}
        {...(name === 'anticipationDays' ? { max: 365 } : { max: 100, decimals: 2 })}
        value={typed === undefined ? stored : typed}
        onChange={setTyped}
        onCommit={(value) => void save(value)}
      />
    </Field>
  );
}
