/*
 * The form for a new notice, which is shown at once or scheduled, and can advertise a coupon. The
 * draft belongs to the parent: fields send partial changes up and get the merged draft back.
 * Submitting first looks at the message from `problemOfNotice`; if there is none, `makeNotice`
 * builds the notice and `onCreate` saves it.
 */
import { DateInput, Field, SegmentedControl, Select, TextArea, TextInput } from '@renderer/ui';
import type { DigitalMenuCoupon, DigitalMenuNotice } from '@shared/schemas/promotions';
import { CalendarClock, Zap } from 'lucide-react';

import { discountOf, makeNotice, type NoticeDraft, problemOfNotice } from '../../promotions';
import { PromotionDialog } from './PromotionDialog';

/**
 * The literal types from `as const` let the chosen segment go straight into the draft's `type`.
 */
const TYPES = [
  { value: 'instant', label: 'Instantânea', icon: Zap },
  { value: 'scheduled', label: 'Agendada', icon: CalendarClock },
] as const;

/**
 * Used both for the empty option and as the placeholder, so the field reads the same whichever of
 * them the Select displays.
 */
const NO_COUPON = 'Nenhum cupom vinculado';

interface NewNoticeDialogProps {
  draft: NoticeDraft;
  /**
   * Used here just to build the choices; the notice stores a coupon's code.
   */
  coupons: DigitalMenuCoupon[];
  onChange: (change: Partial<NoticeDraft>) => void;
  /** Saves the notice, and closes the dialog if that worked. */
  onCreate: (notice: DigitalMenuNotice) => Promise<void>;
  onClose: () => void;
}

export function NewNoticeDialog({ draft, coupons, onChange, onCreate, onClose }: NewNoticeDialogProps) {
  // The first option has an empty value, so that the user can undo a choice. Coupons that are
  // switched off are left out. A coupon is identified by its code, not its id: choosing PROMO10
  // puts 'PROMO10' in `couponCode`, and the discount appears in the label alone.
  const couponOptions = [
    { value: '', label: NO_COUPON },
    ...coupons
      .filter(({ active }) => active)
      .map((coupon) => ({ value: coupon.code, label: `${coupon.code} (${discountOf(coupon)} OFF)` })),
  ];

  // The two date fields exist only for a scheduled notice. Switching to 'instant' hides them but
  // changes nothing except `type`, so dates typed before are back when the user returns to
  // 'scheduled'.
  return (
    <PromotionDialog
      title="Nova Notificação / Promoção no Cardápio"
      submitLabel="Criar Notificação"
      problem={problemOfNotice(draft)}
      onCreate={() => onCreate(makeNotice(draft))}
      onClose={onClose}
    >
      <Field label="Título da Notificação / Promoção" required className="sm:col-span-2">
        <TextInput
          value={draft.title}
          onChange={(title) => onChange({ title })}
          placeholder="EX: 🔥 Super Oferta de Sexta-feira!"
        />
      </Field>
      <Field label="Mensagem / Detalhes" required className="sm:col-span-2">
        <TextArea
          rows={2}
          value={draft.message}
          onChange={(message) => onChange({ message })}
          placeholder="Ex: Peça hoje e ganhe 15% OFF em todo o cardápio com o cupom SEXTOU15."
        />
      </Field>
      <div className="sm:col-span-2">
        <p aria-hidden className="mb-1.5 text-sm font-semibold">
          Tipo de Disparo
        </p>
        <SegmentedControl
          fullWidth
          label="Tipo de Disparo"
          segments={TYPES}
          value={draft.type}
          onChange={(type) => onChange({ type })}
        />
      </div>
      {draft.type === 'scheduled' && (
        <>
          <Field label="Data/Hora Início" required>
            <DateInput withTime value={draft.scheduledAt} onChange={(scheduledAt) => onChange({ scheduledAt })} />
          </Field>
          <Field label="Data/Hora Término">
            <DateInput withTime value={draft.expiresAt} onChange={(expiresAt) => onChange({ expiresAt })} />
          </Field>
        </>
      )}
      <Field label="Vincular Cupom de Desconto (Opcional)" className="sm:col-span-2">
        <Select
          options={couponOptions}
          placeholder={NO_COUPON}
          value={draft.couponCode}
          onChange={(code) => onChange({ couponCode: code })}
        />
      </Field>
    </PromotionDialog>
  );
}
