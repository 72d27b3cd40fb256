import { formatCurrency } from '@renderer/lib/format';
import { tabPath } from '@renderer/pages/Settings/tab-path';
import type { toast, ToastOptions } from '@renderer/ui';
import type { Notice, NoticeData, NotificationKind } from '@shared/channels/notifications';
import { channelLabel } from '@shared/utils/channel-label';
import { isNineFoodDispute } from '@shared/utils/disputes';

export interface NoticeToast extends Pick<ToastOptions, 'description' | 'duration'> {
  kind: keyof Pick<typeof toast, 'success' | 'info' | 'error'>;
  title: string;
  action: string;
  /** The page that the toast's button opens. */
  path: string;
}

const TITLES: Partial<Record<NotificationKind, string>> = {
  new_order: 'Novo Pedido',
  new_message: 'Nova Mensagem',
  order_cancelled: 'Pedido Cancelado',
  dispute: 'Nova Disputa',
};

/** The texts of a notification in the list under the bell. */
export function describeNotice(notice: Notice): { title: string; description: string | undefined } {
  return {
    title: notice.title ?? TITLES[notice.type] ?? 'Notificação',
    description: notice.message ?? describeData(notice),
  };
}

export const describeOrders = (count: number, first: number | string, last: number | string) => ({
  title: `${count} Novos Pedidos`,
  description: `Pedidos #${first} a #${last}`,
});

function describeData({ type, data }: Notice): string | undefined {
  switch (type) {
    case 'new_order':
      return `Pedido #${data.id}`;
    case 'new_message':
      return data.message.content;
    case 'order_cancelled':
      return describeCancellation(data);
    default:
      return undefined;
  }
}

function describeCancellation({ id, source, cancelledBy }: NoticeData['order_cancelled']): string {
  const who = { restaurant: 'pelo restaurante', customer: 'pelo cliente', platform: PLATFORMS[source] };
  return `O pedido #${id} foi cancelado ${who[cancelledBy] ?? 'pela plataforma'}.`;
}

const PLATFORMS: Record<string, string> = { ifood: 'pelo iFood', '99food': 'pelo 99Food' };

/** Returns one toast for `count` notifications that came at once. `notice` is the last of them. */
export function toastOf(notice: Notice, count = 1): NoticeToast | undefined {
  const last = toastOfOne(notice);
  if (!last || count === 1) return last;
  switch (notice.type) {
    case 'new_order':
      return { ...last, title: `🔔 ${count} Novos Pedidos`, description: `Último: #${notice.data.id}` };
    case 'new_message':
      return { ...last, title: `💬 ${count} Novas Mensagens`, description: `${last.title}: ${last.description}` };
    case 'served_elsewhere':
      return {
        ...last,
        title: 'iFood e 99Food em outro computador',
        description:
          'Para receber os pedidos aqui, assuma as lojas nas configurações. No computador antigo, desconecte o WhatsApp e pause o cardápio digital: até lá, os clientes podem receber duas respostas.',
      };
    default:
      return { ...last, title: `${last.title} (${count})` };
  }
}

function toastOfOne(notice: Notice): NoticeToast | undefined {
  const { type, data, message } = notice;
  switch (type) {
    case 'new_order':
      return {
        kind: 'success',
        title: `🔔 Novo Pedido #${data.id}`,
        description: `Origem: ${channelLabel(data.source).toUpperCase()} • Total: ${formatCurrency(data.total)}`,
        action: 'Ver Pedidos',
        path: '/orders',
        duration: 10_000,
      };
    case 'new_message':
      return {
        kind: 'info',
        title: `💬 Mensagem de ${data.conversation.customerName || 'Cliente'}`,
        description: data.message.content,
        action: 'Responder',
        path: `/conversations?id=${data.conversation.id ?? ''}`,
        duration: 8000,
      };
    case 'hand_over':
      return {
        kind: 'info',
        title: notice.title ?? 'Um cliente aguarda atendimento',
        description: message,
        action: 'Atender',
        path: `/conversations?id=${data.conversationId}`,
        duration: 15_000,
      };
    case 'dispute':
      return {
        kind: 'error',
        title: `⚖️ Nova Disputa ${isNineFoodDispute(data.disputeId) ? '99Food' : 'iFood'} #${data.orderId.slice(0, 8)}`,
        description: message ?? 'Uma nova negociação foi iniciada pelo cliente.',
        action: 'Resolver Agora',
        path: '/disputes',
        duration: 15_000,
      };
    case 'order_cancelled':
      return {
        kind: 'error',
        title: '❌ Pedido Cancelado',
        description: message ?? describeCancellation(data),
        action: 'Ver Pedidos',
        path: '/orders',
        duration: 10_000,
      };
    case 'print_failed':
      return {
        kind: 'error',
        title: 'Erro ao imprimir',
        description: message,
        action: 'Ver Pedidos',
        path: '/orders',
        duration: 15_000,
      };
    case 'backup_failed':
      return {
        kind: 'error',
        title: 'O backup falhou',
        action: 'Ver Backups',
        path: tabPath('Backup e Manutenção'),
        duration: Infinity, // backups run at night, when nobody would see a short toast
      };
    case 'menu_differs':
      return {
        kind: 'error',
        title: notice.title ?? 'Cardápio diferente',
        description: message,
        action: data.marketplace ? 'Ver Loja' : 'Ver Cardápio',
        path: data.marketplace ? tabPath(data.marketplace) : '/menu',
        duration: 60_000,
      };
    case 'status_unsent':
      return {
        kind: 'error',
        title: 'Status não enviado',
        description: message,
        action: 'Ver Pedidos',
        path: '/orders',
        duration: 15_000,
      };
    case 'error':
      return {
        kind: 'error',
        title: notice.title ?? 'Erro na plataforma',
        description: message,
        action: 'Ver Pedidos',
        path: '/orders',
        duration: Infinity, // staff must see this: iFood refused to cancel an order that they believe is cancelled
      };
    case 'order_to_check':
      return {
        kind: 'error',
        title: notice.title ?? 'Confira o pedido',
        description: message,
        action: 'Ver Pedidos',
        path: '/orders',
        duration: 30_000,
      };
    case 'served_elsewhere':
      return {
        kind: 'info',
        title: notice.title ?? 'Loja em outro computador',
        description: message,
        action: 'Ver Loja',
        path: tabPath(data.marketplace),
        duration: 15_000,
      };
    case 'register_opened':
      return {
        kind: 'info',
        title: notice.title ?? 'Caixa aberto',
        description: message,
        action: 'Ver Caixa',
        path: '/orders', // the buttons for the register are on the orders page
        duration: 30_000,
      };
    case 'order_waiting':
      return {
        kind: 'error',
        title: notice.title ?? 'Pedido em espera',
        description: message,
        action: 'Ver Pedidos',
        path: '/orders',
        duration: 30_000,
      };
    default:
      return undefined;
  }
}
