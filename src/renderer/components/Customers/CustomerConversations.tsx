import { cn, formatShortDate, formatTime, type RequestState, useRequest } from '@renderer/lib';
import { useIsAttendantOn } from '@renderer/lib/useIsAttendantOn';
import { Badge, EmptyState, Loaded } from '@renderer/ui';
import type { Message } from '@shared/channels/conversations';
import type { Conversation } from '@shared/channels/customers';
import { IpcChannel } from '@shared/types/ipc.types';
import { MessageCircle } from 'lucide-react';
import { useState } from 'react';

import { Searching } from './Searching';

const STATUS_LABELS: Record<Conversation['status'], string> = {
  bot: 'Atendente virtual',
  active: 'Em atendimento',
  transferred: 'Aguardando',
  resolved: 'Resolvida',
};

/** The customer's chats, latest first. Clicking on one shows its messages. */
export function CustomerConversations({ request }: { request: RequestState<Conversation[]> }) {
  const [expandedId, setExpandedId] = useState<number | null>(null);
  const isAttendantOn = useIsAttendantOn();
  return (
    <Loaded request={request} skeleton={<Searching>Buscando histórico de conversas...</Searching>}>
      {(conversations) => (
        <>
          {conversations.length === 0 && <EmptyState icon={MessageCircle} title="Nenhuma conversa encontrada." />}
          <ul className="flex flex-col gap-2">
            {conversations.map(({ id, status, lastMessageAt }) => {
              const isExpanded = id === expandedId;
              return (
                <li key={id} className="border-line overflow-hidden rounded-lg border">
                  <button
                    type="button"
                    aria-expanded={isExpanded}
                    onClick={() => setExpandedId(isExpanded ? null : id)}
                    className="hover:bg-sunken w-full p-3 text-left focus-visible:-outline-offset-3"
                  >
                    <span className="flex flex-wrap items-center gap-2 font-bold">
                      Conversa via WhatsApp
                      <Badge>{status === 'bot' && !isAttendantOn ? 'Em aberto' : STATUS_LABELS[status]}</Badge>
                      {lastMessageAt && (
                        <span className="text-muted ml-auto text-sm font-normal">
                          {formatShortDate(lastMessageAt)} {formatTime(lastMessageAt)}
                        </span>
                      )}
                    </span>
                    <span className="text-muted text-sm">
                      {isExpanded ? 'Ocultar histórico' : 'Clique para ver o histórico de mensagens'}
                    </span>
                  </button>
                  {isExpanded && <Messages conversationId={id} />}
                </li>
              );
            })}
          </ul>
        </>
      )}
    </Loaded>
  );
}

function Messages({ conversationId }: { conversationId: number }) {
  const messages = useRequest(IpcChannel.CONVERSATIONS_GET_MESSAGES, [{ conversationId }]);
  return (
    // `flex-col-reverse` makes the list open scrolled down to its end, where the last message is.
    <div className="border-line bg-sunken flex h-80 flex-col-reverse overflow-y-auto border-t p-3">
      <Loaded request={messages}>
        {(list) =>
          list.length === 0 ? (
            <p className="text-muted m-auto">Sem mensagens anteriores.</p>
          ) : (
            <ol className="mb-auto flex flex-col gap-2">
              {list.map((message) => (
                <Bubble key={message.id} {...message} />
              ))}
            </ol>
          )
        }
      </Loaded>
    </div>
  );
}

function Bubble({ direction, content, sentAt }: Message) {
  const isCustomers = direction === 'in';
  return (
    <li
      className={cn(
        'max-w-4/5 rounded-lg px-3 py-2 wrap-anywhere whitespace-pre-line',
        isCustomers ? 'bg-surface self-start' : 'bg-brand text-on-brand self-end',
      )}
    >
      {content}
      <time className={cn('ml-2 text-xs', isCustomers ? 'text-muted' : 'text-on-brand')}>{formatTime(sentAt)}</time>
    </li>
  );
}
