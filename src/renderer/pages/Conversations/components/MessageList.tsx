import { formatDate, parseDbDate } from '@renderer/lib';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { Button } from '@renderer/ui';
import type { Message } from '@shared/channels/conversations';
import { dayOf, startOfDay } from '@shared/utils/dates';
import { ArrowDown } from 'lucide-react';
import { Fragment, type Ref, useEffect, useRef, useState } from 'react';

import { MessageBubble } from './MessageBubble';
import { OutgoingBubble } from './OutgoingBubble';

/** If staff have scrolled up by more than this many pixels, they are reading older messages. */
const READING_PX = 80;

/** Opens at the first unread message. New messages don't move the list while staff read older ones. */
export function MessageList({ conversationId }: { conversationId: number }) {
  const messages = useConversationStore((state) => state.messages);
  const unreadSince = useConversationStore((state) => state.unreadSince);
  const allOutgoing = useConversationStore((state) => state.outgoing);
  const outgoing = allOutgoing.filter((message) => message.conversationId === conversationId);
  const frame = useRef<HTMLDivElement>(null);
  /** The id of the newest message at the moment staff scrolled up. Later messages are counted as new. */
  const [readUpTo, setReadUpTo] = useState<number | null>(null);

  const firstUnread = useRef<HTMLLIElement>(null);
  useEffect(() => {
    const isAtEnd = frame.current!.scrollTop >= -READING_PX;
    if (isAtEnd) firstUnread.current?.scrollIntoView({ block: 'start' });
  }, [unreadSince]);

  const lastId = messages.at(-1)?.id ?? 0;
  const news = readUpTo === null ? 0 : messages.filter(({ id }) => id > readUpTo).length;

  function onScroll() {
    const isReading = frame.current!.scrollTop < -READING_PX;
    setReadUpTo((id) => (isReading ? (id ?? lastId) : null));
  }
  const showLast = () => frame.current?.scrollTo({ top: 0 });

  // When staff send a message, scroll down to it, even if they were reading older messages.
  const lastWritten = outgoing.at(-1)?.id;
  useEffect(() => {
    if (lastWritten) showLast();
  }, [lastWritten]);

  return (
    <div className="bg-canvas relative min-h-0 flex-1">
      {/* With `flex-col-reverse`, the list opens at its end. `scrollTop` is 0 there, and negative further up. */}
      <div
        ref={frame}
        onScroll={onScroll}
        // The list must be able to get the focus, so that it can be scrolled by keyboard.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        tabIndex={0}
        className="flex h-full flex-col-reverse overflow-y-auto px-4 py-3 focus-visible:-outline-offset-3"
      >
        <ol aria-label="Mensagens" className="mb-auto flex flex-col gap-1.5">
          {messages.map((message, index) => (
            <Fragment key={message.id}>
              {dayOfMessage(message) !== dayOfMessage(messages[index - 1]) && <Divider>{nameDay(message)}</Divider>}
              {message.id === unreadSince && (
                <Divider ref={firstUnread} isNews>
                  Não lidas
                </Divider>
              )}
              <MessageBubble message={message} />
            </Fragment>
          ))}
          {outgoing.map((message) => (
            <OutgoingBubble key={message.id} message={message} />
          ))}
        </ol>
      </div>
      {readUpTo !== null && (
        <Button
          size="sm"
          variant={news > 0 ? 'primary' : 'secondary'}
          icon={ArrowDown}
          onClick={showLast}
          className="absolute! bottom-3 left-1/2 -translate-x-1/2 rounded-full shadow-md"
        >
          {news > 0 ? `${news} ${news === 1 ? 'nova mensagem' : 'novas mensagens'}` : 'Ir para o fim'}
        </Button>
      )}
    </div>
  );
}

const dayOfMessage = (message: Message | undefined): string | undefined => {
  const date = parseDbDate(message?.sentAt);
  return date ? dayOf(date) : undefined;
};

function nameDay(message: Message): string {
  const day = dayOfMessage(message);
  const today = dayOf(new Date());
  if (day === today) return 'Hoje';
  return day === dayOf(startOfDay(today, -1)) ? 'Ontem' : formatDate(message.sentAt);
}

const Divider = ({ ref, isNews, children }: { ref?: Ref<HTMLLIElement>; isNews?: boolean; children: string }) => (
  <li
    ref={ref}
    className={
      isNews
        ? 'text-danger before:bg-danger/40 after:bg-danger/40 my-1 flex items-center gap-3 text-xs font-bold before:h-px before:flex-1 after:h-px after:flex-1'
        : 'text-muted my-1 self-center text-xs font-semibold'
    }
  >
    {children}
  </li>
);
