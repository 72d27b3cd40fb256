/*
 * Lists the events of a negotiation, each with its author, status, time, text and any offer or
 * photos. `readEntry` turns a raw event into these display parts, and `PARTIES` supplies the name,
 * icon and colours for its author. The events keep the order in which they are passed in.
 */
import { cn } from '@renderer/lib/cn';
import { formatDate, formatTime } from '@renderer/lib/format';
import { Badge } from '@renderer/ui';
import type { DisputeEvent } from '@shared/channels/disputes';
import { Bot, MessageCircle, Store } from 'lucide-react';

import { DISPUTE_STATUS_LABELS } from '../dispute-labels';
import { readEntry } from '../history-entry';
import { EvidenceImage } from './EvidenceImage';

/**
 * `Entry` looks up the author here without a fallback, so each value that `readEntry` can return
 * as `who` needs an entry. The marketplace and the customer share `platform`.
 */
const PARTIES = {
  restaurant: { name: 'Você (ZarnFood)', icon: Store, look: 'bg-brand/10 text-brand' },
  platform: { name: 'Plataforma / Cliente', icon: MessageCircle, look: 'bg-warning/10 text-warning' },
  system: { name: 'Sistema', icon: Bot, look: 'bg-ink/8 text-muted' },
};

export function NegotiationHistory({ events }: { events: DisputeEvent[] }) {
  return (
    <section>
      <h3 className="font-bold">Histórico da Negociação</h3>
      {events.length === 0 && (
        <p className="text-muted mt-2">O histórico será registrado a partir das novas interações.</p>
      )}
      <ol className="mt-3 flex flex-col gap-4">
        {events.map((event) => (
          <Entry key={event.id} event={event} />
        ))}
      </ol>
    </section>
  );
}

function Entry({ event }: { event: DisputeEvent }) {
  // `offer` and `pictures` are drawn only if present, the text in any case. The badge beside the
  // name shows the status stored with this event, which can differ from the dispute's current one.
  const { who, text, offer, pictures } = readEntry(event);
  // Renamed to `Icon` because JSX treats a tag in lower case as an HTML element.
  const { name, icon: Icon, look } = PARTIES[who];
  return (
    <li className="flex gap-3">
      <span className={cn('flex size-9 shrink-0 items-center justify-center rounded-full', look)}>
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <strong>{name}</strong>
          <Badge>{DISPUTE_STATUS_LABELS[event.status] ?? event.status}</Badge>
          <span className="text-muted ml-auto text-sm">
            {formatDate(event.createdAt)} às {formatTime(event.createdAt)}
          </span>
        </p>
        <p className="mt-0.5 break-words">{text}</p>
        {offer && <p className="font-semibold">{offer}</p>}
        {pictures.length > 0 && (
          <div className="mt-2 flex flex-wrap gap-2">
            {pictures.map((url, index) => (
              // oxlint-disable-next-line react/no-array-index-key -- the same photo may come twice
              <EvidenceImage key={index} url={url} alt="Evidência" className="size-16" />
            ))}
          </div>
        )}
      </div>
    </li>
  );
}
