/*
 * Loads one dispute, shows its complaint and negotiation history, and offers in the footer
 * whatever the dispute's stage allows. `DisputeDetail` owns the request and the refresh, while
 * `Details` draws the loaded data. An answer travels from `AnswerBar` to `respond`, which picks
 * the marketplace's channel, sends the answer, reports success and then waits for the refresh. A
 * finished dispute that nobody has acknowledged goes to `Acknowledgement`, which can mark it as
 * read just by being displayed.
 */
import { orToast } from '@renderer/lib/errors';
import { formatCurrency, formatDate, formatTime } from '@renderer/lib/format';
import { useIpc } from '@renderer/lib/ipc';
import { useNow } from '@renderer/lib/useNow';
import { useRequest } from '@renderer/lib/useRequest';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { Badge, Button, EmptyState, IconButton, Loaded, toast } from '@renderer/ui';
import type { DisputeAnswer, DisputeDetails } from '@shared/channels/disputes';
import { IpcChannel } from '@shared/types/ipc.types';
import { isNineFoodDispute, readFacts, stageOf } from '@shared/utils/disputes';
import { ArrowLeft, CheckCheck, SearchX } from 'lucide-react';
import { useEffect, useState } from 'react';

import {
  DISPUTE_ACTION_LABELS,
  DISPUTE_HANDSHAKE_TYPE_LABELS,
  DISPUTE_STATUS_BADGES,
  DISPUTE_STATUS_LABELS,
} from '../dispute-labels';
import { orderReference } from '../dispute-lists';
import { AnswerBar, type Answer } from './AnswerBar';
import { Complaint } from './Complaint';
import { NegotiationHistory } from './NegotiationHistory';

interface DisputeDetailProps {
  disputeId: number;
  /** Called when the dispute was answered or marked as read. */
  onUpdated: () => Promise<unknown>;
  onClose: () => void;
}

/** Shows one dispute from iFood or 99Food, and lets staff answer it. */
export function DisputeDetail({ disputeId, onUpdated, onClose }: DisputeDetailProps) {
  // The request can succeed and still return nothing. That case shows the "não existe mais"
  // message below, so `Details` can rely on having a dispute.
  const dispute = useRequest(IpcChannel.IFOOD_GET_DISPUTE, [disputeId], { reloadOn: ['disputes:updated'] });
  // Reload after each answer, because browsers on other devices don't receive the event `disputes:updated`.
  const update = () => Promise.all([dispute.reload(), onUpdated()]);
  return (
    <Loaded request={dispute} skeleton={<output className="text-muted m-auto">Carregando detalhes...</output>}>
      {(details) =>
        details ? (
          <Details dispute={details} onUpdated={update} onClose={onClose} />
        ) : (
          <EmptyState icon={SearchX} title="Esta negociação não existe mais." className="flex-1" />
        )
      }
    </Loaded>
  );
}

interface DetailsProps extends Omit<DisputeDetailProps, 'disputeId'> {
  dispute: DisputeDetails;
}

function Details({ dispute, onUpdated, onClose }: DetailsProps) {
  const { invoke } = useIpc();
  // The same moment goes to `stageOf` and `AnswerBar`, so the choice of footer and its content
  // agree within one render.
  const now = useNow(1000);
  // The order may be missing. The header then shows "Cliente iFood" or "Cliente 99Food" as the
  // name and formats a total of 0.
  const { externalDisputeId, status, order } = dispute;
  const isNineFood = isNineFoodDispute(externalDisputeId);
  const facts = readFacts(dispute.metadata);
  // Decides the footer: `restaurant` shows the answer buttons, `finished` without an
  // acknowledgement shows `Acknowledgement`, and all other cases show only the status label.
  const stage = stageOf(dispute, now);
  const label = DISPUTE_STATUS_LABELS[status] ?? status;

  // Resolves to true once the answer was sent and the data refreshed. A falsy result from
  // `orToast` counts as failure: the method returns false, without a success message or a refresh,
  // so the caller can tell the two outcomes apart.
  async function respond(answer: Answer, sentText: string): Promise<boolean> {
    // Strips the prefix that marks 99Food disputes, so `99food-123` is sent as `123`. An ID
    // without it passes unchanged. The channel is chosen from the full ID, because the stripped
    // one no longer tells the marketplaces apart.
    const request = { ...answer, disputeId: externalDisputeId.replace(/^99food-/, '') } as DisputeAnswer;
    const channel = isNineFood ? IpcChannel.NINEFOOD_RESPOND_DISPUTE : IpcChannel.IFOOD_RESPOND_DISPUTE;
    if (!(await orToast(invoke(channel, request), 'Erro'))) return false;
    toast.success(sentText);
    // The success message comes first, so staff don't wait for the reload to see it. Awaiting the
    // refresh keeps the caller's promise open until the new data has been requested and read.
    await onUpdated();
    return true;
  }

  return (
    <>
      <header className="border-line flex items-start gap-1 border-b px-5 py-3 max-lg:pl-1">
        <IconButton icon={ArrowLeft} label="Voltar à lista" onClick={onClose} className="lg:hidden" />
        <div className="min-w-0 flex-1">
          <h2 className="flex flex-wrap items-center gap-x-3 gap-y-1 text-xl font-bold">
            {DISPUTE_ACTION_LABELS[dispute.action] ?? dispute.action}
            {facts.handshakeType && (
              <Badge>{DISPUTE_HANDSHAKE_TYPE_LABELS[facts.handshakeType] ?? facts.handshakeType}</Badge>
            )}
            <Badge tone={DISPUTE_STATUS_BADGES[status]?.tone} className="sm:ml-auto">
              {label}
            </Badge>
          </h2>
          <dl className="text-muted [&_dd]:text-ink mt-1 flex flex-wrap gap-x-6 gap-y-0.5 *:flex *:min-w-0 *:gap-1.5 [&_dd]:truncate [&_dd]:font-semibold">
            <div>
              <dt>Pedido</dt>
              <dd>{orderReference(dispute)}</dd>
            </div>
            <div>
              <dt>Cliente</dt>
              <dd>{order?.externalCustomerName || `Cliente ${isNineFood ? '99Food' : 'iFood'}`}</dd>
            </div>
            <div>
              <dt>Valor do Pedido</dt>
              <dd>{formatCurrency(order?.total ?? 0)}</dd>
            </div>
          </dl>
        </div>
      </header>

      <div className="flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto p-5">
        <Complaint
          message={dispute.message}
          facts={facts}
          date={`${formatDate(dispute.createdAt)} às ${formatTime(dispute.createdAt)}`}
        />
        <NegotiationHistory events={dispute.events} />
      </div>

      <footer className="border-line max-h-3/4 overflow-y-auto border-t px-5 py-3">
        {stage === 'restaurant' ? (
          <AnswerBar dispute={dispute} facts={facts} now={now} onRespond={respond} />
        ) : stage === 'finished' && !dispute.acknowledged ? (
          <Acknowledgement dispute={dispute} onUpdated={onUpdated} />
        ) : (
          <p className="border-line-strong text-muted rounded-lg border border-dashed py-2.5 text-center font-semibold">
            {label}
          </p>
        )}
      </footer>
    </>
  );
}

/**
 * `Acknowledgement` is only shown for finished disputes, so this status means there that the
 * customer replied and the dispute ended with that reply as its last word.
 */
const STAFF_MISSED_REPLY = 'ALTERNATIVE_REPLIED';

/**
 * Marks a finished dispute as read when shown. Staff get a button instead if they left the customer's reply unanswered,
 * or if marking fails.
 */
function Acknowledgement({ dispute, onUpdated }: Pick<DetailsProps, 'dispute' | 'onUpdated'>) {
  const acknowledge = useIfoodStore((state) => state.acknowledgeDispute);
  const { id, status } = dispute;
  // False keeps the button in its loading state while the automatic marking runs. For a missed
  // reply it starts as true, so the button can be clicked at once.
  const [needsClick, setNeedsClick] = useState(status === STAFF_MISSED_REPLY);

  // Runs on mount and again if the ID or status changes. A failed attempt sets `needsClick` to
  // true, which turns the spinner into a usable button. A missed reply is skipped, so it is never
  // marked as read without a click.
  useEffect(() => {
    if (status !== STAFF_MISSED_REPLY) void acknowledge(id).then((done) => setNeedsClick(!done));
  }, [acknowledge, id, status]);

  // After a failure `needsClick` is still true, so staff can simply click again. The refresh runs
  // only after a success.
  async function acknowledgeByHand() {
    if (!(await acknowledge(id))) return toast.error('Erro ao finalizar disputa.');
    toast.success('Finalizado com sucesso!');
    await onUpdated();
  }

  return (
    <Button fullWidth icon={CheckCheck} variant="success" loading={!needsClick} onClick={acknowledgeByHand}>
      MARCAR COMO FINALIZADO / LIDO
    </Button>
  );
}
