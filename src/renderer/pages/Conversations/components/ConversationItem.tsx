/*
 * Draws one chat of the list as a button with the customer's name and phone, the state of the
 * chat, its unread count and the age of its last message. It keeps no state and reads no store:
 * the list passes in what it needs, which lets `memo` skip the entries whose props are unchanged.
 * Clicks and key presses go back to the list through the two callbacks.
 */
import { CustomerAvatar } from '@renderer/components/Customers/CustomerAvatar';
import { cn } from '@renderer/lib';
import type { ConversationEntry } from '@shared/channels/conversations';
import { TriangleAlert } from 'lucide-react';
import { type KeyboardEvent, memo } from 'react';

import { formatAge, lookOf, nameOf } from '../conversation-labels';
import { ProviderMark } from './ProviderMark';

interface ConversationItemProps {
  conversation: ConversationEntry;
  /**
   * Needed beside the status, because `lookOf` chooses the icon and its meaning from both.
   */
  isAttendantOn: boolean;
  isSelected: boolean;
  /** True if a message to this customer couldn't be sent. */
  hasUnsent: boolean;
  /**
   * Comes from the list, so that the ages in all entries are measured from the same moment. A new
   * value also redraws the entry, which keeps its age up to date.
   */
  now: Date;
  /** Pass the same functions each time: new ones would make React draw all entries of the list again. */
  onSelect: (id: number) => unknown;
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => void;
}

/**
 * `memo` compares each prop by identity. A changed conversation therefore has to be a new object:
 * one that was modified in place would leave the old name or count on screen.
 */
export const ConversationItem = memo(function ConversationItem({
  conversation,
  isAttendantOn,
  isSelected,
  hasUnsent,
  now,
  onSelect,
  onKeyDown,
}: ConversationItemProps) {
  const { id, status, unreadCount, lastMessageAt, provider, customerPhone } = conversation;
  // Renamed with a capital letter, because JSX takes a lowercase tag for an HTML element.
  const { icon: Icon, meaning, avatar } = lookOf(status, isAttendantOn);
  const name = nameOf(conversation);
  return (
    <button
      type="button"
      data-tile
      aria-current={isSelected || undefined}
      onClick={() => onSelect(id)}
      onKeyDown={onKeyDown}
      className={cn(
        'border-line hover:bg-sunken flex h-16 w-full items-center gap-3 border-b border-l-3 border-l-transparent pr-3 pl-2.5 text-left transition-colors select-none focus-visible:-outline-offset-3',
        isSelected && 'border-l-brand bg-brand/10 hover:bg-brand/10',
      )}
    >
      <CustomerAvatar name={name} className={avatar} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5">
          <span className={cn('truncate', unreadCount > 0 ? 'font-bold' : 'font-semibold')}>{name}</span>
          <ProviderMark provider={provider} />
          <Icon
            aria-hidden
            className={cn('size-4 shrink-0', status === 'transferred' ? 'text-danger' : 'text-muted')}
          />
          <span className="sr-only">{meaning}</span>
          {hasUnsent && <TriangleAlert aria-label="Mensagem não enviada" className="text-danger size-4 shrink-0" />}
          {unreadCount > 0 && (
            <span className="bg-success text-on-brand ml-auto flex h-5 min-w-5 shrink-0 items-center justify-center rounded-full px-1.5 text-xs font-bold">
              {unreadCount}
              <span className="sr-only"> não lidas</span>
            </span>
          )}
        </span>
        <span className="text-muted flex justify-between gap-2 text-xs">
          <span>{customerPhone}</span>
          <span className="truncate">{formatAge(lastMessageAt, now)}</span>
        </span>
      </span>
    </button>
  );
});
