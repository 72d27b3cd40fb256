import { formatCurrency } from '@renderer/lib';
import { today } from '@renderer/lib/periods';
import { Checkbox, DateInput, Field, Metric, TextArea, TextInput } from '@renderer/ui';
import type { CustomerAddress } from '@shared/channels/customers';
import type { Customer } from '@shared/types/records';
import { Star } from 'lucide-react';

import { AddressList, type AddressListProps } from './AddressList';

export type Profile = Omit<Customer, 'addresses'> & { addresses: CustomerAddress[] };

interface CustomerFormProps extends Pick<AddressListProps, 'draft' | 'onDraft'> {
  /** The customer as the form shows them, including changes that aren't saved yet. */
  customer: Profile;
  onChange: (change: Partial<Profile>) => void;
}

export function CustomerForm({ customer, onChange, ...newAddress }: CustomerFormProps) {
  return (
    <div className="flex flex-col gap-5">
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label="Nome do Cliente" className="sm:col-span-2">
          <TextInput value={customer.name} onChange={(name) => onChange({ name })} autoComplete="off" />
        </Field>
        <Field label="Telefone (WhatsApp)">
          <TextInput type="tel" value={customer.phone} onChange={(phone) => onChange({ phone })} autoComplete="off" />
        </Field>
        <Field label="Data de Nascimento">
          <DateInput max={today()} value={customer.birthday ?? ''} onChange={(birthday) => onChange({ birthday })} />
        </Field>
      </div>
      <div className="grid grid-cols-2 gap-4">
        <Metric label="Total Pedidos" value={customer.totalOrders} />
        <Metric label="Total Gasto" value={formatCurrency(customer.totalSpent)} />
      </div>
      <AddressList {...newAddress} addresses={customer.addresses} onChange={(addresses) => onChange({ addresses })} />
      <Field label="Notas Internas">
        <TextArea
          value={customer.notes ?? ''}
          onChange={(notes) => onChange({ notes })}
          placeholder="Observações sobre o cliente..."
        />
      </Field>
      <Checkbox
        checked={customer.vip}
        onChange={(vip) => onChange({ vip })}
        label={
          <span className="flex items-center gap-2">
            Marcar como Cliente VIP
            <Star aria-hidden className={customer.vip ? 'fill-amber text-warning size-5' : 'text-muted size-5'} />
          </span>
        }
      />
    </div>
  );
}
