/*
 * Lets staff write text, add emojis and attach one file, and hands the result to the conversation
 * store for sending. Text, file and caption live in a draft found by the chat's id, not in this
 * component, so they outlast a change of chat. A chosen or pasted file goes into the draft through
 * `attach` and then appears as a `PendingFile` with its own caption and send button. Text and file
 * are sent separately: sending one leaves the other in the draft.
 */
import { useConversationStore } from '@renderer/stores/conversation-store';
import { IconButton, Popover, TextArea } from '@renderer/ui';
import { Paperclip, SendHorizontal, Smile } from 'lucide-react';
import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';

import { QUICK_EMOJIS } from '../choices';
import { attach, useDraft } from '../drafts';
import { PendingFile } from './PendingFile';

/**
 * Narrows what the file picker offers. Pasted files don't come through the picker, so this list
 * has no effect on them.
 */
const SENDABLE = 'image/*,video/*,audio/*,.pdf,.doc,.docx,.txt,.zip';

/**
 * The field for an answer to the customer. Enter sends it, and Shift+Enter begins a new line. Each chat keeps its own
 * half-written answer.
 */
export function Composer({ conversationId }: { conversationId: number }) {
  // Neither action gets a chat id here: the store settles which chat the message belongs to, while
  // the draft is addressed by `conversationId`.
  const { sendMessage, sendMedia } = useConversationStore.getState();
  const [{ text, file, caption }, change] = useDraft(conversationId);
  const [showsEmojis, setShowsEmojis] = useState(false);
  const textField = useRef<HTMLTextAreaElement>(null);
  const fileField = useRef<HTMLInputElement>(null);
  const isBlank = text.trim() === '';

  // On phones the field doesn't get the focus, because the keyboard would cover the messages.
  useEffect(() => {
    // With the usual font size, 48rem is 768 pixels. The check runs once, when the composer is
    // mounted.
    if (matchMedia('(min-width: 48rem)').matches) textField.current?.focus();
  }, []);

  function send() {
    // The disabled button doesn't cover the Enter key, which calls `send` directly.
    if (isBlank) return;
    sendMessage(text);
    // Clears the field without waiting for the store, so staff can go on typing at once.
    change({ text: '' });
    textField.current?.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    // During composition, as with a Japanese keyboard, Enter accepts the suggested characters and
    // must not send the half-written text.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Keeps the browser from putting a line break into the field as well.
    event.preventDefault();
    send();
  }

  function onPaste(event: ClipboardEvent) {
    // Takes the first file only. Copied text comes with no files, so the function ends below and
    // the browser pastes as usual.
    const [pasted] = event.clipboardData.files;
    if (!pasted) return;
    event.preventDefault();
    attach(conversationId, pasted);
  }

  return (
    <footer className="border-line @container border-t">
      {file && (
        <PendingFile
          file={file}
          caption={caption}
          onCaption={(typed) => change({ caption: typed })}
          onDiscard={() => change({ file: undefined, caption: '' })}
          onSend={() => {
            sendMedia(file, caption);
            // The caption goes together with the file, or it would turn up again under the next
            // one.
            change({ file: undefined, caption: '' });
            textField.current?.focus();
          }}
        />
      )}
      <div className="flex items-end gap-1 p-2 @max-xs:flex-wrap">
        <Popover
          label="Emojis"
          side="top"
          align="start"
          className="w-auto p-2"
          open={showsEmojis}
          onOpenChange={setShowsEmojis}
          trigger={
            <IconButton
              icon={Smile}
              label="Emojis"
              className="data-popup-open:bg-brand/10 data-popup-open:text-brand"
            />
          }
        >
          <div className="grid grid-cols-10">
            {QUICK_EMOJIS.map((emoji) => (
              <button
                key={emoji}
                type="button"
                className="hover:bg-sunken size-9 rounded-md text-xl"
                onClick={() => {
                  // Adds the emoji at the end of the text, wherever the cursor is.
                  change({ text: text + emoji });
                  setShowsEmojis(false);
                }}
              >
                {emoji}
              </button>
            ))}
          </div>
        </Popover>
        <IconButton icon={Paperclip} label="Anexar arquivo" onClick={() => fileField.current?.click()} />
        <input
          ref={fileField}
          type="file"
          aria-label="Arquivo a enviar"
          accept={SENDABLE}
          hidden
          onChange={({ target }) => {
            attach(conversationId, target.files?.[0]);
            // Without this, choosing the same file again would cause no event.
            target.value = '';
          }}
        />
        <TextArea
          ref={textField}
          rows={1}
          aria-label="Mensagem"
          placeholder="Digite uma mensagem..."
          value={text}
          onChange={(typed) => change({ text: typed })}
          onKeyDown={onKeyDown}
          onPaste={onPaste}
          onFocus={() => setShowsEmojis(false)}
          className="field-sizing-content max-h-36 min-h-11 resize-none placeholder:whitespace-nowrap @max-xs:order-first @max-xs:basis-full"
        />
        <IconButton
          icon={SendHorizontal}
          label="Enviar"
          variant="primary"
          disabled={isBlank}
          onClick={send}
          className="ml-auto"
        />
      </div>
    </footer>
  );
}
