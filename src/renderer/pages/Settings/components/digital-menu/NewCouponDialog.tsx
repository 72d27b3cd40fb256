/*
 * The form for a new coupon. It keeps no state of its own: each field reports a partial change
 * through `onChange`, and the parent passes the merged draft back in. The draft is checked on each
 * render, but `PromotionDialog` shows the problem only when the user submits; without a problem,
 * `makeCoupon` turns the draft into the coupon that is saved.
 */
import { DateInput, Field, MoneyInput, NumberInput, Select, TextInput } from '@renderer/ui';
import type { DigitalMenuCoupon } from '@shared/schemas/promotions';

import { type CouponDraft, makeCoupon, normalizeCouponCode, problemOfCoupon } from '../../promotions';
import { PromotionDialog } from './PromotionDialog';

/**
 * `as const` keeps the values as the literals 'percentage' and 'fixed' instead of plain strings,
 * so the chosen value fits the draft's type.
 */
const TYPES = [
  { value: 'percentage', label: 'Porcentagem (% OFF)' },
  { value: 'fixed', label: 'Valor Fixo (R$ OFF)' },
] as const;

interface NewCouponDialogProps {
  draft: CouponDraft;
  coupons: DigitalMenuCoupon[];
  /**
   * Takes just the edited fields, and the other fields of the draft must survive the merge.
   */
  onChange: (change: Partial<CouponDraft>) => void;
  /** Saves the coupon, and closes the dialog if that worked. */
  onCreate: (coupon: DigitalMenuCoupon) => Promise<void>;
  /**
   * Closes without saving. The draft lives outside the dialog, so it is still there when the
   * dialog opens again.
   */
  onClose: () => void;
}

export function NewCouponDialog({ draft, coupons, onChange, onCreate, onClose }: NewCouponDialogProps) {
  // Decides which input edits `value` and whether the ceiling field is shown. Changing the type
  // touches no other field: a draft with 10 percent becomes one with a fixed value of 10, and a
  // `maxDiscount` typed earlier stays in the draft while its field is hidden.
  const isPercentage = draft.type === 'percentage';

  // In the draft, 0 means no minimum order and no ceiling. The two money fields show that 0 as
  // null, so the placeholder appears, and turn a cleared field back into 0. `value` is passed
  // through as it is, so there null and 0 remain different.
  return (
    <PromotionDialog
      title="Cadastrar Novo Cupom de Desconto"
      submitLabel="Salvar e Ativar Cupom"
      problem={problemOfCoupon(draft, coupons)}
      onCreate={() => onCreate(makeCoupon(draft))}
      onClose={onClose}
    >
      <Field label="Código do Cupom" required>
        <TextInput
          value={draft.code}
          onChange={(code) => onChange({ code: normalizeCouponCode(code) })}
          autoComplete="off"
          placeholder="EX: PROMO10, SEXTOU15"
        />
      </Field>
      <Field label="Data Limite de Validade" hint="Opcional: sem data, não expira.">
        <DateInput value={draft.validUntil} onChange={(validUntil) => onChange({ validUntil })} />
      </Field>
      <Field label="Tipo de Desconto">
        <Select options={TYPES} value={draft.type} onChange={(type) => onChange({ type })} />
      </Field>
      <Field label={isPercentage ? 'Porcentagem (%)' : 'Valor (R$)'} required>
        {isPercentage ? (
          <NumberInput
            nullable
            min={0}
            decimals={2}
            unit="%"
            placeholder="10"
            value={draft.value}
            onChange={(value) => onChange({ value })}
          />
        ) : (
          <MoneyInput nullable value={draft.value} onChange={(value) => onChange({ value })} />
        )}
      </Field>
      <Field label="Pedido Mínimo (R$)">
        <MoneyInput
          nullable
          placeholder="0,00 (Opcional)"
          value={draft.minOrder || null}
          onChange={(minOrder) => onChange({ minOrder: minOrder ?? 0 })}
        />
      </Field>
      {isPercentage && (
        <Field label="Teto Máximo (R$)">
          <MoneyInput
            nullable
            placeholder="Sem limite"
            value={draft.maxDiscount || null}
            onChange={(maxDiscount) => onChange({ maxDiscount: maxDiscount ?? 0 })}
          />
        </Field>
      )}
      <Field label="Descrição Exibida na Sacola" className="sm:col-span-2">
        <TextInput
          value={draft.description}
          onChange={(description) => onChange({ description })}
          placeholder="Ex: 10% de desconto no seu pedido"
        />
      </Field>
    </PromotionDialog>
  );
}
