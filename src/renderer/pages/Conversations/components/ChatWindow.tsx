/*
 * Lays out the open chat: a header with the customer and the buttons that change who handles the
 * chat, then the messages, then the field for an answer. The header derives its badge and buttons
 * from the conversation's status and from whether the attendant is on. A click calls an action of
 * the conversation store, and the header changes when a conversation with another status comes in
 * through the props.
 */
import { CustomerAvatar } from '@renderer/components/Customers/CustomerAvatar';
import { cn, errorText } from '@renderer/lib';
import { useIsAttendantOn } from '@renderer/lib/useIsAttendantOn';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { Badge, Button, IconButton, toast } from '@renderer/ui';
import type { ConversationEntry } from '@shared/channels/conversations';
import { ArrowLeft, Bot, Check, Headset, ShoppingCart, UserRound } from 'lucide-react';

import { lookOf, nameOf } from '../conversation-labels';
import { Composer } from './Composer';
import { MessageList } from './MessageList';
import { ProviderMark } from './ProviderMark';

export function ChatWindow({ conversation }: { conversation: ConversationEntry }) {
  return (
    <section aria-label={`Conversa com ${nameOf(conversation)}`} className="flex min-w-0 flex-1 flex-col">
      <Header conversation={conversation} />
      <MessageList conversationId={conversation.id} />
      <Composer conversationId={conversation.id} />
    </section>
  );
}

function Header({ conversation }: { conversation: ConversationEntry }) {
  const { id, status, provider } = conversation;
  // Read once per render without a subscription, because these are actions. `sidebarMode` below is
  // data that the header draws, so it needs one.
  const { transferToHuman, returnToBot, resolve, setSidebarMode, closeConversation } = useConversationStore.getState();
  // The sidebar button shows what a click leads to, not what is open now: in `pos` mode it offers
  // the customer, otherwise the order.
  const sidebarMode = useConversationStore((state) => state.sidebarMode);
  const isAttendantOn = useIsAttendantOn();
  const { badge, tone } = lookOf(status, isAttendantOn);
  // Together with the status checks below, this decides the buttons. `bot` gives "Assumir" and
  // "Finalizar", `active` gives "Devolver ao Bot" and "Finalizar", `transferred` gives all three,
  // and `resolved` gives just a badge. While the attendant is off, "Devolver ao Bot" is left out,
  // as there is no bot to take the chat.
  const isWithStaff = status === 'active' || status === 'transferred';

  // A transferred chat has three buttons. In a narrow window, they only fit without their icons.
  const compact = status === 'transferred' && '@max-2xl:[&_svg]:hidden';

  // Makes a click handler from a store action by binding this chat's id. The handler also catches
  // a rejected action and shows it as a toast, so the actions passed to it have to return a
  // promise.
  const change = (action: (id: number) => Promise<void>) => () =>
    action(id).catch((error: unknown) => toast.error(`Erro ao mudar o atendimento: ${errorText(error)}`));

  return (
    <header className="border-line @container flex min-h-16 flex-wrap items-center gap-x-2 gap-y-1 border-b px-3 py-2">
      <IconButton icon={ArrowLeft} label="Voltar às conversas" onClick={closeConversation} className="md:hidden" />
      <CustomerAvatar name={nameOf(conversation)} />
      <div className="mr-auto min-w-0 flex-1 basis-32">
        <h2 className="truncate text-lg leading-6 font-bold">{nameOf(conversation)}</h2>
        {/* In a narrow window, the WhatsApp label doesn't fit: it wraps to a second line, which `h-5` hides. */}
        <p className="flex h-5 flex-wrap items-center gap-x-1.5 overflow-hidden">
          <Badge tone={tone} className="h-5">
            {badge}
          </Badge>
          {provider === 'whatsapp' && <ProviderMark provider={provider} />}
        </p>
      </div>
      {(status === 'bot' || status === 'transferred') && (
        <Button size="sm" variant="warning" icon={Headset} onClick={change(transferToHuman)} className={cn(compact)}>
          Assumir
        </Button>
      )}
      {isWithStaff && isAttendantOn && (
        <Button size="sm" icon={Bot} onClick={change(returnToBot)} className={cn('text-info', compact)}>
          Devolver ao Bot
        </Button>
      )}
      {status === 'resolved' ? (
        <Badge icon={Check}>Conversa Finalizada</Badge>
      ) : (
        <Button size="sm" icon={Check} onClick={change(resolve)} className={cn('text-success', compact)}>
          Finalizar
        </Button>
      )}
      <IconButton
        size="sm"
        icon={sidebarMode === 'pos' ? UserRound : ShoppingCart}
        label={sidebarMode === 'pos' ? 'Mostrar o cliente' : 'Mostrar o pedido'}
        onClick={() => setSidebarMode(sidebarMode === 'info' ? 'pos' : 'info')}
        className="max-lg:hidden"
      />
    </header>
  );
}
