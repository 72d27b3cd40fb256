/*
 * Draws the disputes as a selectable list, either the pending ones or the history, with a button
 * that switches between the two views. It keeps no state about the list: the parent passes in the
 * entries, the selection and the loading and failure flags, and learns of clicks through
 * callbacks. The clock for the time left runs inside `Deadline`, so a tick redraws that small
 * badge and not the whole row, which matters in a long list.
 */
import { cn } from '@renderer/lib/cn';
import { formatShortDate, formatTime, parseDbDate } from '@renderer/lib/format';
import { useNow } from '@renderer/lib/useNow';
import { Badge, Button, EmptyState, ErrorState, SkeletonRows } from '@renderer/ui';
import type { Dispute } from '@shared/channels/disputes';
import { readFacts } from '@shared/utils/disputes';
import { CircleCheck, Clock, SearchX } from 'lucide-react';
import { memo } from 'react';

import {
  DISPUTE_ACTION_SHORT_LABELS,
  DISPUTE_HANDSHAKE_TYPE_SHORT_LABELS,
  DISPUTE_STATUS_BADGES,
} from '../dispute-labels';
import { isUrgent, orderReference, secondsUntil } from '../dispute-lists';

interface DisputeListProps {
  /**
   * Drawn in the order given. Searching, sorting and choosing between pending and resolved
   * disputes must have happened before.
   */
  disputes: Dispute[];
  selectedId: number | undefined;
  isHistory: boolean;
  /**
   * Changes only the message for an empty list; the entries are not filtered here.
   */
  isSearched: boolean;
  isLoading: boolean;
  /** True if the last request for the disputes failed. The list may then be out of date. */
  hasFailed: boolean;
  onSelect: (id: number) => void;
  onChangeView: () => void;
  onRetry: () => unknown;
  className?: string;
}

export function DisputeList({
  disputes,
  selectedId,
  isHistory,
  isSearched,
  isLoading,
  hasFailed,
  onSelect,
  onChangeView,
  onRetry,
  className,
}: DisputeListProps) {
  // Entries already present stay visible during a reload and below the error after a failure. An
  // empty list shows placeholder rows while loading, and the "nothing here" message only if the
  // request is neither running nor failed, so staff are never told that all is done when the
  // disputes could not be read.
  const isEmpty = disputes.length === 0;
  return (
    <section
      aria-label={isHistory ? 'Histórico' : 'Pendências'}
      className={cn('flex w-full flex-col overflow-hidden rounded-lg border border-line bg-surface', className)}
    >
      <header className="border-line flex items-center gap-2 border-b py-2.5 pr-2.5 pl-4">
        <h2 className="text-lg font-bold">{isHistory ? 'Histórico' : 'Pendências'}</h2>
        <Badge>{disputes.length}</Badge>
        <Button
          size="sm"
          aria-pressed={isHistory}
          onClick={onChangeView}
          className={cn('ml-auto', isHistory && 'border-brand text-brand')}
        >
          {isHistory ? 'Ver Ativas' : 'Ver Resolvidas'}
        </Button>
      </header>
      {hasFailed && (
        <ErrorState
          message="As negociações não puderam ser lidas."
          onRetry={onRetry}
          className={cn(!isEmpty && 'border-line border-b py-4')}
        />
      )}
      {isEmpty && isLoading && <SkeletonRows rows={4} className="h-28" />}
      {isEmpty && !isLoading && !hasFailed && <NoDisputes isSearched={isSearched} isHistory={isHistory} />}
      <ul className="divide-line min-h-0 flex-1 divide-y overflow-y-auto">
        {disputes.map((dispute) => (
          <DisputeItem
            key={dispute.id}
            dispute={dispute}
            isSelected={dispute.id === selectedId}
            isHistory={isHistory}
            onSelect={onSelect}
          />
        ))}
      </ul>
    </section>
  );
}

/**
 * The search is tested first. Otherwise a search without matches would claim "Tudo limpo por
 * aqui." although disputes may be pending.
 */
function NoDisputes({ isSearched, isHistory }: Pick<DisputeListProps, 'isSearched' | 'isHistory'>) {
  if (isSearched) return <EmptyState icon={SearchX} title="Nenhum resultado." />;
  return <EmptyState icon={CircleCheck} title={isHistory ? 'Nenhum histórico.' : 'Tudo limpo por aqui.'} />;
}

interface DisputeItemProps {
  dispute: Dispute;
  isSelected: boolean;
  isHistory: boolean;
  onSelect: (id: number) => void;
}

/** For these statuses, the list shows how much time staff have left to react. */
const HAVE_DEADLINES: Dispute['status'][] = ['PENDING', 'ALTERNATIVE_REPLIED', 'ALTERNATIVE_REJECTED_BY_CUSTOMER'];

/**
 * `memo` compares the props by identity. Selecting another dispute therefore redraws only the two
 * rows whose `isSelected` changes, as long as the parent passes the same `onSelect` function and
 * the same dispute objects. An inline arrow function as `onSelect` would redraw every row each
 * time.
 */
const DisputeItem = memo(function DisputeItem({ dispute, isSelected, isHistory, onSelect }: DisputeItemProps) {
  // `acknowledged` affects the look only in the history, where entries that are not yet marked as
  // read have a bold customer name.
  const { id, action, status, message, metadata, order, expiresAt, createdAt, acknowledged } = dispute;
  const { handshakeType } = readFacts(metadata);
  // A status missing from the table still gets a badge, with its raw code in a neutral colour.
  // Without the fallback, destructuring undefined would throw and break the list.
  const { label, tone } = DISPUTE_STATUS_BADGES[status] ?? { label: status, tone: 'neutral' };
  return (
    // The browser skips the layout of entries that are out of sight, so a history of several years stays fast.
    <li className="[contain-intrinsic-size:auto_8rem] [content-visibility:auto]">
      <button
        type="button"
        aria-current={isSelected || undefined}
        onClick={() => onSelect(id)}
        className={cn(
          'flex w-full flex-col gap-1 border-l-4 border-transparent px-3 py-3 text-left transition-colors hover:bg-sunken focus-visible:-outline-offset-3',
          isSelected && 'border-brand bg-brand/8 hover:bg-brand/8',
        )}
      >
        <span className="flex w-full items-center gap-2">
          <strong>{orderReference(dispute)}</strong>
          {handshakeType && (
            <span className="text-muted truncate text-sm">
              {DISPUTE_HANDSHAKE_TYPE_SHORT_LABELS[handshakeType] ?? handshakeType}
            </span>
          )}
          <span className="ml-auto" />
          {expiresAt && HAVE_DEADLINES.includes(status) && <Deadline expiresAt={expiresAt} />}
        </span>
        <span className={cn('block w-full truncate', isHistory && !acknowledged && 'font-bold')}>
          {order?.externalCustomerName || 'Cliente'}
          <span className="text-muted"> · {DISPUTE_ACTION_SHORT_LABELS[action] ?? action}</span>
        </span>
        {message && <span className="text-muted line-clamp-2 text-sm break-words">“{message}”</span>}
        <span className="mt-1 flex w-full items-center justify-between gap-2">
          <Badge tone={tone}>{label}</Badge>
          <span className="text-muted text-sm">
            {formatShortDate(createdAt)} {formatTime(createdAt)}
          </span>
        </span>
      </button>
    </li>
  );
});

/**
 * Shows the whole minutes left, rounded down: 125 seconds give "2m", 59 seconds give "0m", and
 * from 0 downwards the badge reads "EXPIRADO". `isUrgent` gets the unrounded seconds and controls
 * both the red colour and the pulsing.
 */
function Deadline({ expiresAt }: { expiresAt: string }) {
  const now = useNow(1000);
  const deadline = parseDbDate(expiresAt);
  // A date that can't be parsed shows no badge. This return has to stay below `useNow`, because
  // React needs the same hooks to run in each render.
  if (!deadline) return null;
  const seconds = secondsUntil(deadline, now);
  return (
    <Badge
      tone={isUrgent(seconds) ? 'danger' : 'warning'}
      icon={Clock}
      className={cn(isUrgent(seconds) && 'animate-pulse')}
    >
      {seconds > 0 ? `${Math.floor(seconds / 60)}m` : 'EXPIRADO'}
    </Badge>
  );
}
