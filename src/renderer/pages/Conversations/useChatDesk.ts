import { useIpc } from '@renderer/lib';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { useEffect } from 'react';
import { useSearchParams } from 'react-router';

import { attach } from './drafts';

/** Keeps the conversations up to date while the page is shown, and opens the one that its address asks for. */
export function useChatDesk(): void {
  const { on } = useIpc();
  useLinkedConversation();
  useDroppedFiles();

  useEffect(() => {
    const desk = useConversationStore.getState;
    const readOpenOne = () => {
      const { selectedConversationId: id, selectConversation } = desk();
      // It goes on while nobody sees it.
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
      // Its cart costs what the menu says now, and another order may begin once one is over.
      on('menu:updated', readSession),
      on('order:statusChanged', readSession),
      // They have another name, or live elsewhere by now.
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

/** "/conversations?id=7", as notices lead here. Once opened, it leaves the address: another one may be chosen. */
function useLinkedConversation(): void {
  const [query, setQuery] = useSearchParams();
  const linkedId = Number(query.get('id'));

  useEffect(() => {
    if (!linkedId) return;
    void useConversationStore.getState().selectConversation(linkedId);
    setQuery({}, { replace: true });
  }, [linkedId, setQuery]);
}

/** Left to the browser, a dropped file would take the place of the whole program. */
function useDroppedFiles(): void {
  useEffect(() => {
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
