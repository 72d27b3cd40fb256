/*
 * Offers the buttons below the chat's cart: send the customer a summary, send the menu, or go on
 * to payment. The first two send their requests from here, while finishing is left to the parent
 * through `onFinish`.
 */
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, toast } from '@renderer/ui';
import type { ConversationEntry } from '@shared/channels/conversations';
import { IpcChannel } from '@shared/types/ipc.types';
import { BookOpen, ReceiptText } from 'lucide-react';

import { type ChatOrder, summarize } from '../chat-order';

interface OrderActionsProps {
  order: ChatOrder;
  conversation: ConversationEntry;
  onFinish: () => void;
}

export function OrderActions({ order, conversation: { id, customerPhone }, onFinish }: OrderActionsProps) {
  const { invoke } = useIpc();
  const config = useRequest(IpcChannel.AI_GET_CONFIG, []);
  // Counts as no menu while the configuration is loading or couldn't be read, so the menu button
  // stays disabled until at least one image is known.
  const hasMenu = (config.data?.ai_menu_images.length ?? 0) > 0;
  const isEmpty = order.lines.length === 0;

  async function sendSummary() {
    // The text is made at the click, from the order as last drawn.
    const message = { conversationId: id, content: summarize(order) };
    if (await orToast(invoke(IpcChannel.CONVERSATIONS_SEND_MESSAGE, message), 'Erro ao enviar resumo')) {
      toast.success('Resumo enviado ao cliente!');
    }
  }

  async function sendMenu() {
    // Turns a null phone into undefined, so the request simply carries no number.
    const request = { conversationId: id, phone: customerPhone ?? undefined };
    if (await orToast(invoke(IpcChannel.AI_SEND_MENU, request), 'Erro ao enviar cardápio')) {
      toast.success('Cardápio enviado!');
    }
  }

  // An empty cart blocks the summary and finishing, but not the menu, which doesn't depend on the
  // order.
  return (
    <div className="space-y-2 pt-1.5">
      <Button fullWidth size="sm" icon={ReceiptText} disabled={isEmpty} onClick={sendSummary}>
        Enviar Resumo ao Cliente
      </Button>
      <Button fullWidth size="sm" icon={BookOpen} disabled={!hasMenu} onClick={sendMenu}>
        Enviar Cardápio
      </Button>
      <Button fullWidth variant="success" disabled={isEmpty} onClick={onFinish}>
        FINALIZAR PEDIDO
      </Button>
    </div>
  );
}
