/*
 * Connects the list of notices to the dialog for new ones and to the buttons in each row.
 * `usePromotions` keeps the draft and sends additions, switches and removals through the same
 * `onSave`. The rows are drawn from the `notices` prop, so they change when the parent passes a
 * new list. The coupons go to the dialog alone, as choices for a new notice.
 */
import { cn } from '@renderer/lib/cn';
import { Badge, Cell, TableRow } from '@renderer/ui';
import type { DigitalMenuCoupon, DigitalMenuNotice } from '@shared/schemas/promotions';
import type { EntryChange } from '@shared/utils/changes';
import { BellRing } from 'lucide-react';

import { EMPTY_NOTICE, hasEnded } from '../../promotions';
import { NewNoticeDialog } from './NewNoticeDialog';
import { PromotionActions, PromotionCard, type PromotionHandlers, PromotionTable } from './PromotionCard';
import { usePromotions } from './usePromotions';

interface NoticesProps {
  notices: DigitalMenuNotice[];
  /** The coupons that a notice may advertise. */
  coupons: DigitalMenuCoupon[];
  /** Adds, changes or removes a notice. Resolves to true if that worked. */
  onSave: (change: EntryChange<DigitalMenuNotice>) => Promise<boolean>;
}

/** Lists the notices that the web menu shows to all its visitors, with buttons to add, switch off and remove them. */
export function Notices({ notices, coupons, onSave }: NoticesProps) {
  // Closing the dialog keeps its draft, and a successful `add` resets it to EMPTY_NOTICE.
  // Switching sends just the id and the opposite of the stored `active`, and removing sends the id
  // with `removed: true`, so the other fields of a notice aren't sent again.
  const { open, dialog, add, actionsOf } = usePromotions(EMPTY_NOTICE, onSave);

  return (
    <>
      <PromotionCard
        title="Notificações & Promoções do Cardápio"
        count={`${notices.filter(({ active }) => active).length} ativas`}
        description="Envie avisos instantâneos ou agendados com banners e cupons de desconto para os clientes no PWA."
        addLabel="Nova Notificação"
        onAdd={open}
        isEmpty={notices.length === 0}
        empty={{
          icon: BellRing,
          title: 'Nenhuma notificação ou aviso cadastrado no momento.',
          action: 'Criar um aviso instantâneo ou programar uma promoção',
        }}
      >
        <PromotionTable
          label="Notificações"
          heads={['Tipo & Título', 'Mensagem', 'Programação / Horário', 'Cupom Vinculado']}
        >
          {notices.map((notice) => (
            <NoticeRow key={notice.id} notice={notice} actions={actionsOf(notice)} />
          ))}
        </PromotionTable>
      </PromotionCard>
      {dialog && <NewNoticeDialog {...dialog} coupons={coupons} onCreate={add} />}
    </>
  );
}

interface NoticeRowProps {
  notice: DigitalMenuNotice;
  /**
   * Comes from `actionsOf` and is spread into PromotionActions, so its keys must match the props
   * there.
   */
  actions: PromotionHandlers;
}

function NoticeRow({ notice, actions }: NoticeRowProps) {
  // The coupon code is printed as stored in the notice, without a lookup in the coupons. An empty
  // one shows a dash.
  const { type, title, message, scheduledAt, expiresAt, couponCode } = notice;
  // Besides `isLive`, this marks the end time in red with '(Encerrada)'. That text needs a notice
  // that isn't instant and has an `expiresAt`; instant notices show a fixed text instead of dates.
  const ended = hasEnded(notice);
  // An ended notice counts as off even if its `active` is still true, so its button reads
  // 'Inativa'. The start time isn't considered here: a notice that is switched on and hasn't ended
  // reads 'Ativa'.
  const isLive = notice.active && !ended;
  // Dims the cells with content but not the one with the buttons, which stay at full strength for
  // a notice that is off.
  const look = cn(!isLive && 'opacity-60');
  return (
    <TableRow>
      <Cell className={look}>
        <Badge tone={type === 'instant' ? 'brand' : 'info'}>{type === 'instant' ? 'Instantânea' : 'Agendada'}</Badge>
        <p className="mt-1 font-semibold">{title}</p>
      </Cell>
      <Cell title={message} className={cn('max-w-48 truncate', look)}>
        {message}
      </Cell>
      <Cell className={look}>
        {type === 'instant' ? (
          'Exibição Imediata contínua'
        ) : (
          <>
            {scheduledAt && <p>Início: {formatMoment(scheduledAt)}</p>}
            {expiresAt && (
              <p className={cn(ended && 'text-danger font-semibold')}>
                Fim: {formatMoment(expiresAt)}
                {ended && ' (Encerrada)'}
              </p>
            )}
          </>
        )}
      </Cell>
      <Cell className={look}>{couponCode || '—'}</Cell>
      <Cell>
        <PromotionActions
          isLive={isLive}
          states={['Ativa', 'Inativa']}
          removeLabel="Excluir Notificação"
          {...actions}
        />
      </Cell>
    </TableRow>
  );
}

/** Formats the start or the end of a notice. Both are stored in local time, not in UTC. */
const formatMoment = (local: string): string => new Date(local).toLocaleString('pt-BR');
