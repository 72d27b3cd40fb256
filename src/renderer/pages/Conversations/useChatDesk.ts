import { useIpc } from '@renderer/lib';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { useEffect } from 'react';
import { useSearchParams } from 'react-router';

import { attach } from './drafts';

/** Keeps the chats up to date while the page is open. Also handles links to a chat and files dropped on the window. */
export function useChatDesk(): void {
  const { on } = useIpc();
  useLinkedConversation();
  useDroppedFiles();

  useEffect(() => {
    const desk = useConversationStore.getState;
    const readOpenOne = () => {
      const { selectedConversationId: id, selectConversation } = desk();
      // `selectConversation` marks the chat as read by staff, so don't call it while they can't see the window.
      if (id !== null && document.visibilityState === 'visible') void selectConversation(id);
    };
    const readSession = () => {
      const { selectedConversationId: id, fetchSession } = desk();
      if (id !== null) void fetchSession(id);
    };
    const readAll = () => void desk().fetchConversations().then(readOpenOne);
    readAll();
    desk().startPolling();
    document.addEventListener('visibilitychange', readOpenOne);
    const stops = [
      on('system:reconnected', readAll),
      on('message:received', (message) => {
        desk().addMessage(message);
        void desk().fetchConversations();
      }),
      on('message:updated', (message) => desk().updateMessage(message)),
      on('ai_session:updated', ({ conversationId }) => {
        if (conversationId === desk().selectedConversationId) void desk().fetchSession(conversationId);
      }),
      // Reload the cart: a change of the menu can change its prices, and a finished order empties it.
      on('menu:updated', readSession),
      on('order:statusChanged', readSession),
      // Reload the list of chats, which shows the customers' names, and the cart, which shows the customer's address.
      on('customers:updated', () => {
        void desk().fetchConversations();
        readSession();
      }),
    ];
    return () => {
      stops.forEach((stop) => stop());
      desk().stopPolling();
      desk().find({ search: '', filter: 'all' });
      document.removeEventListener('visibilitychange', readOpenOne);
    };
  }, [on]);
}

/** Opens the chat whose id is in the URL, such as "/conversations?id=7". */
function useLinkedConversation(): void {
  const [query, setQuery] = useSearchParams();
  const linkedId = Number(query.get('id'));

  useEffect(() => {
    if (!linkedId) return;
    void useConversationStore.getState().selectConversation(linkedId);
    // Remove the id, so that the next click on a notice about this chat changes the URL and opens the chat again.
    setQuery({}, { replace: true });
  }, [linkedId, setQuery]);
}

function useDroppedFiles(): void {
  useEffect(() => {
    // By default, the browser would leave this page to show the file.
    const keepPage = (event: DragEvent) => event.preventDefault();
    const take = (event: DragEvent) => {
      const { selectedConversationId } = useConversationStore.getState();
      const [file] = event.dataTransfer?.files ?? [];
      if (!file) return;
      event.preventDefault();
      if (selectedConversationId !== null) attach(selectedConversationId, file);
    };
    window.addEventListener('dragover', keepPage);
    window.addEventListener('drop', take);
    return () => {
      window.removeEventListener('dragover', keepPage);
      window.removeEventListener('drop', take);
    };
  }, []);
}
