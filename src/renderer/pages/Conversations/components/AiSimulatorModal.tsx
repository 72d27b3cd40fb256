/*
 * Holds a chat in component state and sends each typed message over IPC together with the lines
 * before it. `lines` is both what the dialog draws and the history for the next request. `send`
 * adds the user's line, empties the field, waits for the answer and adds that below. A failed call
 * ends as an ordinary answer line, so the chat can go on after it.
 */
import { cn, useIpc } from '@renderer/lib';
import { Button, Dialog, IconButton, TextInput } from '@renderer/ui';
import type { ChatLine } from '@shared/channels/ai';
import { IpcChannel } from '@shared/types/ipc.types';
import { SendHorizontal } from 'lucide-react';
import { useRef, useState } from 'react';

import { BUBBLE } from './MessageBubble';
import { MessageText } from './MessageText';

const says = (content: string): ChatLine => ({ role: 'assistant', content });
const GREETING = says('Olá! Sou seu simulador local. Como posso ajudar com os testes da IA?');

/** Lets staff try out the AI attendant by writing as a customer. Nothing is sent to WhatsApp or ordered. */
export function AiSimulatorModal({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const { invoke } = useIpc();
  const [typed, setTyped] = useState('');
  const [lines, setLines] = useState([GREETING]);
  // Counts the open requests instead of just noting that there is one. With two of them it goes 0,
  // 1, 2, and the first answer brings it back to 1, so the writing dots stay until the second
  // answer is there.
  const [awaited, setAwaited] = useState(0);
  const field = useRef<HTMLInputElement>(null);
  const isBlank = typed.trim() === '';

  async function send() {
    if (isBlank) return;
    // `lines` is still the list from before this message in the whole of `send`. That is why the
    // request below can pass it as `history` and the new text separately as `message`: on the
    // first send, the history is just the greeting.
    setLines([...lines, { role: 'user', content: typed }]);
    setTyped('');
    setAwaited((count) => count + 1);
    // The `catch` belongs to the call itself, so a rejected request also yields a `content`. The
    // two steps after it then run in both cases, and the count of awaited answers goes down again.
    const { content } = await invoke(IpcChannel.AI_SIMULATE, { message: typed, history: lines }).catch(
      (error: unknown) => {
        console.error('Erro na simulação:', error);
        return { content: 'Ops, ocorreu um erro na simulação.' };
      },
    );
    // Needs the updater form: after the wait, `lines` is out of date and lacks the user's own
    // message, which would vanish from the chat.
    setLines((earlier) => [...earlier, says(content)]);
    setAwaited((count) => count - 1);
  }

  return (
    <Dialog
      open={isOpen}
      title="Simulador de Chat IA"
      description="Teste a persona do bot livremente."
      onClose={onClose}
      onSubmit={() => void send()}
      initialFocus={field}
      footer={
        <div className="flex w-full items-center gap-2">
          <TextInput
            ref={field}
            aria-label="Mensagem para o atendente virtual"
            placeholder="Digite algo para a IA..."
            value={typed}
            onChange={setTyped}
            autoComplete="off"
          />
          <IconButton
            type="submit"
            icon={SendHorizontal}
            label="Enviar"
            variant="primary"
            disabled={isBlank || awaited > 0}
          />
        </div>
      }
    >
      <div className="-m-5 flex h-100 flex-col">
        <div className="border-line flex justify-end border-b px-3 py-1">
          <Button size="sm" variant="ghost" onClick={() => setLines([says('Simulador reiniciado. Teste novamente.')])}>
            Limpar Chat
          </Button>
        </div>
        {/* `flex-col-reverse` keeps the chat scrolled down to its end, where the last message is. */}
        <div className="bg-canvas flex min-h-0 flex-1 flex-col-reverse overflow-y-auto p-4">
          <ol aria-live="polite" className="mb-auto flex flex-col gap-2">
            {lines.map(({ role, content }, index) => (
              <li
                key={index}
                className={cn(
                  BUBBLE,
                  role === 'user' ? 'self-end bg-brand text-on-brand' : 'self-start bg-surface shadow-sm',
                )}
              >
                <MessageText text={content} />
              </li>
            ))}
            {awaited > 0 && (
              <li
                aria-label="O atendente virtual está escrevendo"
                className={cn(BUBBLE, 'flex gap-1 self-start bg-surface py-3.5')}
              >
                {[0, 150, 300].map((delay) => (
                  <span
                    key={delay}
                    className="bg-muted size-2 animate-pulse rounded-full"
                    style={{ animationDelay: `${delay}ms` }}
                  />
                ))}
              </li>
            )}
          </ol>
        </div>
      </div>
    </Dialog>
  );
}
