/*
 * Lets staff answer a dispute by accepting it, refusing it, or proposing money or more time. What
 * the dispute and its `facts` allow decides which buttons appear, and `open` decides which form is
 * shown. The forms pass their values to `respond`, directly or through `propose`, which hands the
 * finished answer to the parent's `onRespond`. `Countdown` and `Reply` only display the state of
 * the dispute.
 */
import { cn } from '@renderer/lib/cn';
import { parseDbDate } from '@renderer/lib/format';
import { Button, Notice, TINTS } from '@renderer/ui';
import type { Dispute, DisputeAnswer, DisputeProposal } from '@shared/channels/disputes';
import { type DisputeAlternative, type DisputeFacts, readAlternatives } from '@shared/utils/disputes';
import { roundToCents } from '@shared/utils/money';
import { Clock } from 'lucide-react';
import { useState } from 'react';

import { isUrgent, secondsUntil } from '../dispute-lists';
import { AcceptForm, MoreTimeForm, RejectForm } from './AnswerForms';
import { ProposalAmountModal } from './ProposalAmountModal';

/**
 * An answer without `disputeId`. `Omit` is applied to each type of answer separately, or else an "accept" could have
 * the payload of a "reject".
 */
export type Answer = DisputeAnswer extends infer Each
  ? Each extends unknown
    ? Omit<Each, 'disputeId'>
    : never
  : never;

interface AnswerBarProps {
  dispute: Dispute;
  /**
   * Decides which buttons appear. With `acceptReasons`, accepting first opens a form to choose
   * one; without them, the button sends the acceptance at once with an empty payload. A handshake
   * of type 'DELAY' gets no button to refuse.
   */
  facts: DisputeFacts;
  /**
   * The current time comes from the parent, because no timer runs here: the countdown moves when a
   * new `now` is passed in.
   */
  now: Date;
  /** Sends the answer. If the marketplace accepts it, shows `sentText` to staff and resolves to true. */
  onRespond: (answer: Answer, sentText: string) => Promise<boolean>;
}

const SENT = 'Resposta enviada com sucesso!';

/** The buttons and forms with which the restaurant answers a dispute, and the time that is left for it. */
export function AnswerBar({ dispute, facts, now, onRespond }: AnswerBarProps) {
  // At most one form is open. 'accept', 'reject' and 'time' take the place of the buttons, while
  // 'amount' is a modal and leaves them on the page behind it.
  const [open, setOpen] = useState<'accept' | 'reject' | 'time' | 'amount' | null>(null);
  /** While an answer is being sent, the buttons are disabled: a second answer might say the opposite. */
  const [isSending, setIsSending] = useState(false);
  const close = () => setOpen(null);
  // A proposal must name one of these by its id. If there is none of a kind, its button isn't
  // drawn.
  const alternatives = readAlternatives(dispute.alternatives);
  // A refund and a benefit share one button and one modal; if both are offered, the first in the
  // list is used. The highest amount is `maxAmountCents` or, if that is missing or 0, the order's
  // total in cents. That total is rounded after the multiplication, because 1.15 * 100 gives
  // 114.99999999999999 in floating point, not 115.
  const money = alternatives.find(({ type }) => type === 'REFUND' || type === 'BENEFIT');
  const time = alternatives.find(({ type }) => type === 'ADDITIONAL_TIME');
  // Picks the button's label, the type of the proposal and the text shown after sending, so these
  // three must agree.
  const isBenefit = money?.type === 'BENEFIT';

  /** Sends an answer. The form stays open with its text until the marketplace has accepted the answer. */
  async function respond(answer: Answer, sentText = SENT) {
    setIsSending(true);
    // On false, the form stays open, so staff can try again without typing everything anew.
    if (await onRespond(answer, sentText)) close();
    setIsSending(false);
  }
  // Wraps a proposal in the answer for the chosen alternative. An empty `message` is left out of
  // the payload altogether, and without `sentText`, `respond` falls back to `SENT`. Amounts travel
  // as text in cents: 1250 is sent as "1250", which means R$ 12,50.
  const propose = ({ id }: DisputeAlternative, body: DisputeProposal, message?: string, sentText?: string) =>
    respond({ action: 'alternative', payload: { alternativeId: id, body, ...(message && { message }) } }, sentText);

  return (
    <div className="flex flex-col gap-3">
      <Countdown dispute={dispute} now={now} />
      {open === 'accept' && (
        <AcceptForm
          reasons={facts.acceptReasons}
          onCancel={close}
          onConfirm={(reason, detail) =>
            respond({ action: 'accept', payload: { reason, ...(detail && { detailReason: detail }) } })
          }
        />
      )}
      {open === 'reject' && (
        <RejectForm onCancel={close} onConfirm={(reason) => respond({ action: 'reject', payload: { reason } })} />
      )}
      {open === 'time' && time && (
        <MoreTimeForm
          alternative={time}
          onCancel={close}
          onConfirm={(additionalTimeInMinutes, additionalTimeReason) =>
            propose(time, { type: 'ADDITIONAL_TIME', metadata: { additionalTimeInMinutes, additionalTimeReason } })
          }
        />
      )}
      {(open === null || open === 'amount') && (
        <>
          <Reply dispute={dispute} />
          <div className="flex flex-wrap gap-2 *:flex-1 *:px-2 *:text-sm">
            {facts.acceptReasons.length > 0 ? (
              <Button variant="danger" disabled={isSending} onClick={() => setOpen('accept')}>
                ACEITAR (SELECIONAR MOTIVO)
              </Button>
            ) : (
              <Button variant="danger" loading={isSending} onClick={() => respond({ action: 'accept', payload: {} })}>
                ACEITAR CANCELAMENTO
              </Button>
            )}
            {money && (
              <Button disabled={isSending} onClick={() => setOpen('amount')}>
                {isBenefit ? 'ENVIAR BENEFÍCIO' : 'PROPOR REEMBOLSO'}
              </Button>
            )}
            {time && (
              <Button disabled={isSending} onClick={() => setOpen('time')}>
                PROPOR MAIS TEMPO
              </Button>
            )}
            {facts.handshakeType !== 'DELAY' && (
              <Button disabled={isSending} onClick={() => setOpen('reject')}>
                RECUSAR DISPUTA
              </Button>
            )}
          </div>
        </>
      )}
      {open === 'amount' && money && (
        <ProposalAmountModal
          alternative={money}
          maxAmountCents={money.maxAmountCents || Math.round(roundToCents(dispute.order?.total ?? 0) * 100)}
          onClose={close}
          onConfirm={(cents, message) =>
            propose(
              money,
              {
                type: isBenefit ? 'BENEFIT' : 'REFUND',
                metadata: { amount: { value: String(cents), currency: 'BRL' } },
              },
              message,
              isBenefit ? 'Benefício enviado!' : 'Proposta de reembolso enviada!',
            )
          }
        />
      )}
    </div>
  );
}

/** A notice that the customer has answered the restaurant's proposal. */
function Reply({ dispute: { status, action } }: { dispute: Dispute }) {
  // These two statuses are the ones in which the customer has reacted to a proposal. In any other,
  // nothing is drawn, and the buttons stand alone.
  if (status !== 'ALTERNATIVE_REPLIED' && status !== 'ALTERNATIVE_REJECTED_BY_CUSTOMER') return null;
  return (
    <Notice tone="brand">
      <strong>
        {status === 'ALTERNATIVE_REPLIED'
          ? 'O cliente respondeu à sua proposta de negociação. Revise o histórico e tome uma decisão.'
          : 'O cliente recusou sua proposta. Envie uma nova proposta ou aceite/recuse o cancelamento.'}
      </strong>
      <span className="block text-sm">
        {action === 'CANCELLATION'
          ? 'Aceitar confirma o cancelamento do pedido.'
          : 'Aceitar confirma o cancelamento parcial conforme proposto.'}
      </span>
    </Notice>
  );
}

/**
 * Labels for what happens by itself when the time runs out. A missing or unknown action is shown
 * as "Nenhuma".
 */
const TIMEOUT_ACTIONS: Readonly<Record<string, string>> = {
  ACCEPT_CANCELLATION: 'Aceitar Cancelamento',
  REJECT_CANCELLATION: 'Recusar Cancelamento',
};

/**
 * Shows the time left as minutes and padded seconds, so 125 seconds become "2m 05s".
 */
function Countdown({ dispute: { expiresAt, timeoutAction }, now }: Pick<AnswerBarProps, 'dispute' | 'now'>) {
  const deadline = parseDbDate(expiresAt);
  // Without a readable deadline, there is nothing to count down to, so the whole box is left out.
  if (!deadline) return null;
  const seconds = secondsUntil(deadline, now);
  // Switches the box from the warning tint to the danger tint and makes the clock pulse.
  const urgent = isUrgent(seconds);
  return (
    <div
      role="timer"
      className={cn(
        'tinted flex items-center gap-3 rounded-lg border px-4 py-1.5',
        TINTS[urgent ? 'danger' : 'warning'],
      )}
    >
      <Clock aria-hidden className={cn('size-5 shrink-0', urgent && 'animate-pulse')} />
      <p className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-3">
        <span className="font-bold">Tempo Restante para Resposta</span>
        <span className="text-sm">Ação Automática: {TIMEOUT_ACTIONS[timeoutAction ?? ''] ?? 'Nenhuma'}</span>
      </p>
      <span className="text-xl font-bold whitespace-nowrap">
        {Math.floor(seconds / 60)}m {String(seconds % 60).padStart(2, '0')}s
      </span>
    </div>
  );
}
