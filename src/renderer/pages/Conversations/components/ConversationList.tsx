/*
 * Shows the chats that match the search and filter, opens them by mouse or keyboard, and gives
 * access to four dialogs. Chats, selection, search and filter come from the conversation store,
 * and `findConversations` derives `shown` from them. The drawn list, the Enter key in the search
 * field and the Alt shortcuts all use `shown`, so they agree on the order and on what is hidden.
 * The component's own state is just which dialog is open.
 */
import { cn, joinClasses } from '@renderer/lib';
import { moveFocus } from '@renderer/lib/arrow-keys';
import { isOverlayOpen } from '@renderer/lib/overlays';
import { endTyping } from '@renderer/lib/take-focus';
import { useIsAttendantOn } from '@renderer/lib/useIsAttendantOn';
import { useMayManage } from '@renderer/lib/useMayManage';
import { useNow } from '@renderer/lib/useNow';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { Button, IconButton, SearchInput } from '@renderer/ui';
import { Bot, MessageCirclePlus, Settings2, Trash2 } from 'lucide-react';
import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';

import { CONVERSATION_FILTERS, findConversations, lookOf } from '../conversation-labels';
import { AiSimulatorModal } from './AiSimulatorModal';
import { BotSettingsModal } from './BotSettingsModal';
import { ClearConversationsModal } from './ClearConversationsModal';
import { ConversationItem } from './ConversationItem';
import { NewConversationModal } from './NewConversationModal';

/**
 * One value for all dialogs, so that no two of them can be open together.
 */
type OpenDialog = 'simulator' | 'new' | 'persona' | 'clear';

/**
 * The list of chats, latest message first. Ctrl+F searches, and Alt with an arrow key opens the next or previous chat.
 */
export function ConversationList({ className }: { className?: string }) {
  const conversations = useConversationStore((state) => state.conversations);
  const selectedConversationId = useConversationStore((state) => state.selectedConversationId);
  const outgoing = useConversationStore((state) => state.outgoing);
  const loading = useConversationStore((state) => state.loading);
  // Handed to the entries as it is, without an arrow function around it, so that their `memo` sees
  // the same function each time.
  const selectConversation = useConversationStore((state) => state.selectConversation);
  const search = useConversationStore((state) => state.search);
  const filter = useConversationStore((state) => state.filter);
  const hasOlder = useConversationStore((state) => state.hasOlder);
  const { find, showOlder } = useConversationStore.getState();
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  // Decides whether the buttons for the simulator, the persona and the clean-up are drawn.
  // Starting a new chat is open to everyone.
  const mayManage = useMayManage();
  const isAttendantOn = useIsAttendantOn();
  // Renews the time every 30 seconds, which redraws the list and the ages in it.
  const now = useNow(30_000);
  const searchField = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLUListElement>(null);
  const closeDialog = () => setDialog(null);

  // Reduces the outgoing messages to the chats that have a failed one. Two failures for chat 5 and
  // a message still on its way to chat 7 give a set with just 5. Each entry gets a plain true or
  // false from it, since a new set on each render would defeat its `memo`.
  const unsentTo = new Set(outgoing.filter(({ failure }) => failure).map(({ conversationId }) => conversationId));
  // Kept between renders, because the clock and the dialogs also redraw this component without
  // changing the result.
  const shown = useMemo(() => findConversations(conversations, search, filter), [conversations, search, filter]);

  // Opens the chat one place below or above the selected one, as the list is shown now. With the
  // third of three chats selected, a step of 1 looks at index 3, finds nothing and stops, so the
  // ends don't wrap around.
  function openNeighbour(step: 1 | -1) {
    // If the selected chat is filtered out or none is selected, `findIndex` gives -1. A step of 1
    // then leads to index 0, the first chat, while a step of -1 leads to -2, where there is none.
    const next = shown[shown.findIndex(({ id }) => id === selectedConversationId) + step];
    if (!next) return;
    // Has to come before the selection changes. Unlike a click on another chat, the shortcut
    // leaves the focus in the note, so nothing else would end the typing in time.
    endTyping(); // stores a note that staff have typed in this chat's cart
    void selectConversation(next.id);
  }
  useListKeys({
    // Selects the present search text, so that typing replaces it.
    search: () => searchField.current?.select(),
    next: () => openNeighbour(1),
    last: () => openNeighbour(-1),
  });

  function onSearchKey(event: KeyboardEvent) {
    if (event.key !== 'Enter' && event.key !== 'ArrowDown') return;
    // Without this, the Enter key would also reach the text field of the chat that opens, and add a line break there.
    event.preventDefault();
    // The first button in the list is the top chat. If no chat is shown but older ones can be
    // loaded, it is "Mostrar mais antigas".
    if (event.key === 'ArrowDown') list.current?.querySelector('button')?.focus();
    else if (shown[0]) void selectConversation(shown[0].id);
  }

  return (
    <section aria-label="Conversas" className={cn('flex shrink-0 flex-col border-line md:border-r', className)}>
      <header className="border-line space-y-2.5 border-b px-3 pt-2 pb-2.5">
        <div className="flex items-center">
          <h1 className="mr-auto text-xl font-bold">Conversas</h1>
          {mayManage && (
            <IconButton icon={Bot} label="Testar Simulador IA" size="sm" onClick={() => setDialog('simulator')} />
          )}
          <IconButton icon={MessageCirclePlus} label="Nova Conversa" size="sm" onClick={() => setDialog('new')} />
          {mayManage && (
            <>
              <IconButton
                icon={Settings2}
                label="Configurar Persona da IA"
                size="sm"
                onClick={() => setDialog('persona')}
              />
              <IconButton
                icon={Trash2}
                label="Limpar Conversas"
                size="sm"
                onClick={() => setDialog('clear')}
                className="hover:bg-danger/10 hover:text-danger"
              />
            </>
          )}
        </div>
        <SearchInput
          ref={searchField}
          label="Buscar conversa (Ctrl+F)"
          placeholder="Buscar..."
          value={search}
          onChange={(typed) => find({ search: typed })}
          onKeyDown={onSearchKey}
        />
        <div className="-mx-1 flex flex-wrap gap-x-0.5">
          {CONVERSATION_FILTERS.map(({ value, label }) => (
            <button
              key={value}
              type="button"
              aria-pressed={value === filter}
              onClick={() => find({ filter: value })}
              className={joinClasses(
                'touch-area h-7 rounded-full px-1.5 text-xs font-semibold transition-colors select-none',
                value === filter ? 'bg-brand text-on-brand' : 'text-muted hover:bg-sunken hover:text-ink',
              )}
            >
              {value === 'bot' && !isAttendantOn ? lookOf('bot', isAttendantOn).meaning : label}
            </button>
          ))}
        </div>
      </header>

      <ul ref={list} data-tiles className="relative min-h-0 flex-1 overflow-y-auto">
        {shown.map((conversation) => (
          <li key={conversation.id} className="[contain-intrinsic-size:auto_4rem] [content-visibility:auto]">
            <ConversationItem
              conversation={conversation}
              isAttendantOn={isAttendantOn}
              isSelected={conversation.id === selectedConversationId}
              hasUnsent={unsentTo.has(conversation.id)}
              now={now}
              onSelect={selectConversation}
              onKeyDown={moveFocus}
            />
          </li>
        ))}
        {hasOlder && (
          <li className="p-3 text-center">
            <Button size="sm" onClick={showOlder}>
              Mostrar mais antigas
            </Button>
          </li>
        )}
        {shown.length === 0 && !hasOlder && (
          <li className="text-muted px-4 py-10 text-center">
            {loading && conversations.length === 0 ? 'Carregando...' : 'Nenhuma conversa encontrada.'}
          </li>
        )}
      </ul>

      {/* Always mounted, so that the simulated chat is still there when the dialog is opened again. */}
      <AiSimulatorModal isOpen={dialog === 'simulator'} onClose={closeDialog} />
      {dialog === 'new' && <NewConversationModal onClose={closeDialog} />}
      {dialog === 'persona' && <BotSettingsModal onClose={closeDialog} />}
      {dialog === 'clear' && <ClearConversationsModal onClose={closeDialog} />}
    </section>
  );
}

/**
 * Listens for the shortcuts on the whole window, so they work wherever the focus is. `last` means
 * the previous chat here, not the one at the end.
 */
function useListKeys({ search, next, last }: { search: () => void; next: () => void; last: () => void }): void {
  // An effect event sees the values of the latest render. The listener can thus be added just once
  // and still call the present `next` and `last`, which depend on the selected chat and the
  // filtered list.
  const onKeyDown = useEffectEvent((event: globalThis.KeyboardEvent) => {
    const { key, ctrlKey, altKey } = event;
    const action =
      ctrlKey && key.toLowerCase() === 'f'
        ? search
        : altKey && key === 'ArrowDown'
          ? next
          : altKey && key === 'ArrowUp'
            ? last
            : undefined;
    // While a dialog or another overlay is open, the key is left alone, so the chat behind it
    // doesn't change.
    if (!action || isOverlayOpen()) return;
    // Comes after the check above, so only the shortcuts handled here lose their browser meaning,
    // such as the browser's own search for Ctrl+F.
    event.preventDefault();
    action();
  });

  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    // Removes the very function that this run of the effect added. Without it, a list that is
    // shown again would leave the old listener behind.
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
