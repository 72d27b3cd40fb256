/*
 * Draws one message from the queue of outgoing ones, with its file, its text and its state.
 * `failure` is both the switch and the text: while it is empty, the bubble shows "Enviando", and
 * once it is set, the colours change and the reason appears with two buttons. The buttons hand the
 * whole message back to the conversation store.
 */
import { cn } from '@renderer/lib';
import { type OutgoingMessage, useConversationStore } from '@renderer/stores/conversation-store';
import { Button } from '@renderer/ui';
import { Clock, RotateCw, Trash2 } from 'lucide-react';

import { FilePicture, isPicture } from './FilePicture';
import { BUBBLE } from './MessageBubble';
import { MessageText } from './MessageText';

/** A message that is being sent. If sending has failed, it shows the reason, and buttons to send or remove it. */
export function OutgoingBubble({ message }: { message: OutgoingMessage }) {
  const { content, file, failure } = message;
  // `getState()` reads the two actions without subscribing, so other changes in the store don't
  // render this bubble again. The message itself comes in as a prop.
  const { sendAgain, discard } = useConversationStore.getState();
  return (
    <li
      className={cn(
        BUBBLE,
        'self-end rounded-br-sm',
        failure ? 'tint-danger tinted border' : 'bg-brand/75 text-on-brand',
      )}
    >
      {file && (
        <p className="flex items-center gap-2 py-0.5 font-semibold">
          <FilePicture file={file} alt="Imagem" className="h-60 w-65 max-w-full rounded-md object-cover" />
          {!isPicture(file) && file.name}
        </p>
      )}
      {content && <MessageText text={content} className={cn(failure && 'text-ink')} />}
      {failure ? (
        <div role="alert" className="mt-1 text-sm">
          <p className="font-semibold">Não enviada: {failure}</p>
          <div className="mt-1.5 mb-1 flex flex-wrap justify-end gap-2">
            <Button size="sm" icon={Trash2} onClick={() => discard(message)}>
              Descartar
            </Button>
            <Button size="sm" variant="primary" icon={RotateCw} onClick={() => sendAgain(message)}>
              Tentar novamente
            </Button>
          </div>
        </div>
      ) : (
        <p className="flex items-center justify-end gap-1 text-xs">
          <Clock aria-hidden className="size-3.5" />
          Enviando
        </p>
      )}
    </li>
  );
}
