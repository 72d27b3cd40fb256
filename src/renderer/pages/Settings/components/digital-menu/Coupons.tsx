/*
 * Lists the web menu's coupons in a table and opens the dialog that adds one. `usePromotions`
 * holds the draft and the dialog's open state, and turns each click in a row into a change for
 * `onSave`. The list itself comes in through props and isn't copied into state here, so a saved
 * change appears once the parent passes new coupons.
 */
import { cn } from '@renderer/lib/cn';
import { Badge, Cell, TableRow } from '@renderer/ui';
import type { DigitalMenuCoupon } from '@shared/schemas/promotions';
import type { EntryChange } from '@shared/utils/changes';
import { formatDay } from '@shared/utils/dates';
import { formatMoney } from '@shared/utils/money';
import { TicketPercent } from 'lucide-react';

import { discountOf, EMPTY_COUPON, isExpired } from '../../promotions';
import { NewCouponDialog } from './NewCouponDialog';
import { PromotionActions, PromotionCard, type PromotionHandlers, PromotionTable } from './PromotionCard';
import { usePromotions } from './usePromotions';

interface CouponsProps {
  coupons: DigitalMenuCoupon[];
  /** Adds, changes or removes a coupon. Resolves to true if that worked. */
  onSave: (change: EntryChange<DigitalMenuCoupon>) => Promise<boolean>;
}

export function Coupons({ coupons, onSave }: CouponsProps) {
  // All rows share one pending state: while one coupon is being switched or removed, the buttons
  // of every row are disabled. `add` calls `onSave` directly, and closes the dialog and resets the
  // draft if that resolves to true; after a failure both stay as they are.
  const { open, dialog, add, actionsOf } = usePromotions(EMPTY_COUPON, onSave);

  return (
    <>
      <PromotionCard
        title="Cupons de Desconto com Validade Individual"
        count={`${coupons.filter(({ active }) => active).length} de ${coupons.length} ativos`}
        description="Defina códigos promocionais com prazo de validade individual e regras de compra na sacola."
        addLabel="Novo Cupom"
        onAdd={open}
        isEmpty={coupons.length === 0}
        empty={{
          icon: TicketPercent,
          title: 'Nenhum cupom de desconto cadastrado.',
          action: 'Clique aqui para criar seu primeiro cupom promocional',
        }}
      >
        <PromotionTable
          label="Cupons"
          heads={['Código', 'Desconto', 'Validade Individual', 'Regras / Requisitos', 'Descrição']}
        >
          {coupons.map((coupon) => (
            <CouponRow key={coupon.id} coupon={coupon} actions={actionsOf(coupon)} />
          ))}
        </PromotionTable>
      </PromotionCard>
      {dialog && <NewCouponDialog {...dialog} coupons={coupons} onCreate={add} />}
    </>
  );
}

interface CouponRowProps {
  coupon: DigitalMenuCoupon;
  actions: PromotionHandlers;
}

function CouponRow({ coupon, actions }: CouponRowProps) {
  // Empty values have their own texts: no `validUntil` shows 'Sem expiração', and a `minOrder` of
  // 0 shows 'Sem pedido mínimo'. The discount ceiling appears for percentage coupons with a
  // `maxDiscount` above 0.
  const { code, type, validUntil, minOrder, maxDiscount, description } = coupon;
  const expired = isExpired(coupon);
  // A coupon needs both the switch and a date that hasn't passed. One with `active: true` that has
  // expired is therefore shown as 'Inativo', next to a red badge with its date.
  const isLive = coupon.active && !expired;
  // Set on the single cells and not on the row, so that the cell with the buttons keeps its full
  // opacity.
  const look = cn(!isLive && 'opacity-60');
  return (
    <TableRow>
      <Cell className={look}>
        <code className="bg-sunken border-line rounded-md border px-2 py-1 font-semibold select-all">{code}</code>
      </Cell>
      <Cell className={cn('font-semibold whitespace-nowrap', look)}>{discountOf(coupon)} OFF</Cell>
      <Cell className={look}>
        {!validUntil ? (
          'Sem expiração'
        ) : expired ? (
          <Badge tone="danger">Expirado ({formatDay(validUntil)})</Badge>
        ) : (
          <Badge>Até {formatDay(validUntil)}</Badge>
        )}
      </Cell>
      <Cell className={look}>
        <p>{minOrder > 0 ? `Mínimo: ${formatMoney(minOrder)}` : 'Sem pedido mínimo'}</p>
        {type === 'percentage' && maxDiscount > 0 && <p>Teto máx: {formatMoney(maxDiscount)}</p>}
      </Cell>
      <Cell title={description} className={cn('max-w-36 truncate', look)}>
        {description || '—'}
      </Cell>
      <Cell>
        <PromotionActions isLive={isLive} states={['Ativo', 'Inativo']} removeLabel="Excluir Cupom" {...actions} />
      </Cell>
    </TableRow>
  );
}
