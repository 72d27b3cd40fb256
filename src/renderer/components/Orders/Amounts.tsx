import { formatCurrency } from '@renderer/lib';
import { cn } from '@renderer/lib/cn';
import { Checkbox, Field, MoneyInput } from '@renderer/ui';
import { roundToCents } from '@shared/utils/money';
import { type ReactNode, type Ref, type SyntheticEvent, useRef } from 'react';

interface AmountProps {
  label: ReactNode;
  /** Classes for the amount, not for the label. */
  className?: string;
  children: ReactNode;
}

/** A line of a bill with its label on the left and its amount on the right. */
export const Amount = ({ label, className, children }: AmountProps) => (
  <div className="flex items-center justify-between gap-3">
    <span className="text-muted">{label}</span>
    <span className={cn('font-semibold whitespace-nowrap', className)}>{children}</span>
  </div>
);

interface AmountFieldProps {
  label: string;
  value: number | null;
  onChange: (reais: number | null) => void;
  ref?: Ref<HTMLInputElement>;
  className?: string;
}

const selectAmount = ({ currentTarget: field }: SyntheticEvent<HTMLInputElement>) => field.select();

/**
 * A line of a bill whose amount the cashier enters, such as the discount. Typing replaces the amount, because it is
 * selected whenever the cashier comes to the field.
 */
export function AmountField({ label, className, ...input }: AmountFieldProps) {
  /** True while staff are in another window. They may have typed only a part of the amount, and then go on typing. */
  const isAway = useRef(false);
  return (
    <Field label={label} className={cn('flex-row items-center justify-between gap-3 *:last:w-36', className)}>
      <MoneyInput
        nullable
        {...input}
        onFocus={(event) => !isAway.current && selectAmount(event)}
        onBlur={({ currentTarget: field }) => (isAway.current = document.activeElement === field)}
        onMouseUp={(event) => {
          event.preventDefault(); // otherwise, the browser deselects the amount
          selectAmount(event);
        }}
        // Only digits may replace the amount. Letters are shortcuts, such as D for cash.
        onBeforeInput={(event) => {
          if (!/\d/.test(event.data)) event.preventDefault();
        }}
      />
    </Field>
  );
}

interface ServiceFeeProps {
  percent: number;
  reais: number;
  isCharged: boolean;
  onChange: (isCharged: boolean) => void;
  disabled?: boolean;
}

/** The service fee with a checkbox, because guests may refuse to pay it. */
export const ServiceFee = ({ percent, reais, isCharged, onChange, disabled }: ServiceFeeProps) => (
  <div className="flex items-center justify-between gap-3">
    <Checkbox label={`Serviço (${percent}%)`} checked={isCharged} onChange={onChange} disabled={disabled} />
    <span className={isCharged ? 'text-danger font-semibold' : 'text-muted'}>{formatCurrency(reais)}</span>
  </div>
);

interface TotalProps {
  label: string;
  reais: number;
  className?: string;
}

/** The total of a bill, in large letters that customers can read from the other side of the counter. */
export const Total = ({ label, reais, className }: TotalProps) => (
  <div className={cn('flex items-baseline justify-between gap-3', className)}>
    <span className="text-lg font-semibold max-sm:text-base">{label}</span>
    <output className="text-2xl font-bold whitespace-nowrap">{formatCurrency(reais)}</output>
  </div>
);

/** Shows the amount to pay and the change. Put it in a dialog's footer, so that it stays visible while scrolling. */
export function Due({ reais, received }: { reais: number; received: number | null }) {
  const change = received ? roundToCents(received - reais) : 0;
  return (
    <div className="mr-auto flex items-center gap-5 max-sm:basis-full">
      <DueAmount label="Total a Pagar" reais={reais} />
      {change > 0 && <DueAmount label="Troco a devolver" reais={change} className="text-success" />}
      {change < 0 && <DueAmount label="Faltam" reais={-change} className="text-danger" />}
    </div>
  );
}

const DueAmount = ({ label, reais, className }: TotalProps) => (
  <div className={cn('leading-tight', className)}>
    <span className="block text-sm font-semibold">{label}</span>
    <output className="text-xl leading-6 font-bold whitespace-nowrap">{formatCurrency(reais)}</output>
  </div>
);
