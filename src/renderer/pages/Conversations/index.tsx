/*
 * Lays out the list of chats, the open chat and a side panel, all driven by the conversation
 * store. `useChatDesk` keeps that store current, while this component picks the selected chat from
 * it and passes it down.
 */
import { cn } from '@renderer/lib';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { EmptyState } from '@renderer/ui';
import { MessagesSquare } from 'lucide-react';

import { ChatWindow } from './components/ChatWindow';
import { ConversationList } from './components/ConversationList';
import { CustomerSidebar } from './components/CustomerSidebar';
import { MiniPOS } from './components/MiniPOS';
import { useChatDesk } from './useChatDesk';

/**
 * The page with all customer chats. Staff can follow the AI attendant's chats, answer customers themselves, and enter
 * orders in a panel beside the chat.
 */
export default function ConversationsPage() {
  useChatDesk();
  // Undefined if no chat is selected or the selected id isn't among the loaded chats; the page
  // then shows the empty state.
  const conversation = useConversationStore(({ conversations, selectedConversationId }) =>
    conversations.find(({ id }) => id === selectedConversationId),
  );
  const sidebarMode = useConversationStore((state) => state.sidebarMode);

  // The `key` on the chat window and on the order panel makes React build them anew for another
  // chat, so local state can't carry over from one customer to the next.
  return (
    <div className="border-line bg-surface flex h-full min-h-100 overflow-hidden rounded-lg border">
      <ConversationList className={cn('w-full md:w-80', conversation && 'max-md:hidden')} />
      {conversation ? (
        <>
          <ChatWindow key={conversation.id} conversation={conversation} />
          <aside className="border-line w-80 shrink-0 border-l max-lg:hidden">
            {sidebarMode === 'pos' ? (
              <MiniPOS key={conversation.id} conversation={conversation} />
            ) : (
              <CustomerSidebar customerId={conversation.customerId} />
            )}
          </aside>
        </>
      ) : (
        <EmptyState
          icon={MessagesSquare}
          title="Selecione uma conversa para começar"
          className="bg-canvas flex-1 max-md:hidden"
        />
      )}
    </div>
  );
}
