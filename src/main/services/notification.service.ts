import { afterCommit } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { textFor } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { Notice, NoticeData } from '@shared/channels/notifications';
import type { ReturnedItem } from '@shared/channels/tables';
import { type NotificationsConfig, notificationsConfig } from '@shared/schemas/notifications';
import { type Changes, withChanges } from '@shared/utils/changes';
import { channelLabel } from '@shared/utils/channel-label';
import { isRecord } from '@shared/utils/json';
import { formatMoney } from '@shared/utils/money';
import { formatDecimal } from '@shared/utils/stock';

import { loggerService } from './logger.service';
import { showDesktopNotice } from './notifications/desktop-notices';

type PlatformNotice = Extract<
  Notice,
  { type: 'success' | 'info' | 'warning' | 'error' | 'cancellation_request' | 'order_cancelled' | 'order_printed' }
> & { title: string; message: string };

type StockAlertType = NoticeData['stock_alert']['type'];

const STOCK_ALERTS: Record<string, (product: string, stock: number) => { title: string; message: string }> = {
  negative_stock: (product, stock) => ({
    title: '🚨 Estoque Negativo!',
    message: `O produto ${product} está com estoque negativo (${formatDecimal(stock)}).`,
  }),
  out_of_stock: (product) => ({ title: '❌ Produto Esgotado!', message: `O produto ${product} acabou.` }),
  low_stock: (product, stock) => ({
    title: '⚠️ Alerta de Estoque',
    message: `O produto ${product} está com estoque baixo (${formatDecimal(stock)}).`,
  }),
};

/**
 * A notice names at most this many problems and only gives the number of the others, because nobody reads long notices.
 */
const NAMED_LINES = 5;

const soundOf = (source: string): string => `new_order_${source === '99food' ? 'ifood' : source}`;

/** Shows notices to staff and plays sounds, according to the settings. */
export class NotificationsService {
  /**
   * Notices from before the first screen was open, for example that the last restore has failed. Undefined once a
   * screen has received them.
   */
  private unread: Notice[] | undefined = [];

  /**
   * Returns the notification settings to a screen that has just opened. The first screen also gets the notices from
   * before any screen was open.
   */
  greetScreen(): NotificationsConfig {
    const unread = this.unread ?? [];
    this.unread = undefined;
    for (const notice of unread) announce('notification:new', notice);
    return this.getSettings();
  }

  getSettings(): NotificationsConfig {
    return readSetting('notifications_config');
  }

  updateSettings(changes: Changes<NotificationsConfig>): void {
    const config = readInput(notificationsConfig, isRecord(changes) && withChanges(this.getSettings(), changes));
    writeSetting('notifications_config', config);
    afterCommit(() => announce('notifications_config:updated', config));
  }

  /** With `force`, the notice and its sound ignore the settings that switch them off. The test button uses this. */
  notifyNewOrder(order: NoticeData['new_order'], force = false): void {
    const { id, source, total } = order;
    const { sounds, system, events } = this.getSettings();
    loggerService.info('Notifications', `New order notification: ${id}`);
    if (force || (system && events.newOrder)) {
      showDesktopNotice({
        title: '🔔 Novo Pedido Recebido',
        body: `Pedido #${id} - ${channelLabel(source).toUpperCase()}\nTotal: ${formatMoney(total)}`,
        silent: !sounds && !force,
      });
    }
    const sound = force || (sounds && events.newOrder) ? soundOf(source) : null;
    announce('notification:new', { type: 'new_order', data: order, sound });
    announce('order:new', { ...order, orderId: id });
  }

  notifyNewMessage(
    conversation: NoticeData['new_message']['conversation'],
    message: NoticeData['new_message']['message'],
    force = false,
  ): void {
    const { sounds, system, events } = this.getSettings();
    if (force || (system && events.newMessage)) {
      showDesktopNotice({
        title: `💬 Mensagem de ${conversation.customerName || 'Cliente'}`,
        body: message.content,
        silent: !sounds && !force,
      });
    }
    const sound = force || (sounds && events.newMessage) ? 'new_message' : null;
    announce('notification:new', { type: 'new_message', data: { conversation, message }, sound });
  }

  /** Calls staff to a chat that the AI attendant has handed over to them. */
  notifyHandOver(conversationId: number, customerName: string, reason: string): void {
    this.notifyWithText({
      type: 'hand_over',
      title: `${customerName} aguarda atendimento`,
      message: reason,
      data: { conversationId },
      sound: 'alert',
    });
  }

  /** Shows an example notice, for the test buttons in the settings. */
  tryOut(type: 'new_order' | 'new_message'): void {
    if (type === 'new_order') this.notifyNewOrder({ id: 'TEST-123', source: 'balcao', total: 99.9 }, true);
    if (type !== 'new_message') return;
    this.notifyNewMessage({ customerName: 'Cliente Teste' }, { content: 'Esta é uma mensagem de teste!' }, true);
  }

  notifyStuckOrder(orderId: number, minutes: number): void {
    const { sounds, events } = this.getSettings();
    if (!events.stuckOrder) return;
    announce('notification:new', { type: 'stuck_order', data: { orderId, minutes }, sound: sounds ? 'alert' : null });
  }

  notifyBirthdaysToday(count: number): void {
    if (count === 0 || !this.getSettings().events.birthdays) return;
    announce('notification:new', { type: 'birthdays', data: { count }, sound: null });
  }

  notifyConnectionError(service: string, isError: boolean): void {
    const { sounds, events } = this.getSettings();
    if (!events.connectionError) return;
    const sound = isError && sounds ? 'error' : null;
    announce('notification:new', { type: 'connection_error', data: { service, isError }, sound });
  }

  notifyUpdateAvailable(version: string): void {
    const { sounds, events } = this.getSettings();
    if (!events.updateAvailable) return;
    announce('notification:new', { type: 'update_available', data: { version }, sound: sounds ? 'info' : null });
  }

  notifyDispute(title: string, message: string, data: NoticeData['dispute']): void {
    afterCommit(() => this.notifyWithText({ type: 'dispute', title, message, data, sound: 'cancel_order.wav' }));
  }

  notifyStockAlert(productName: string, type: StockAlertType, currentStock: number, minThreshold: number): void {
    const text = (STOCK_ALERTS[type] ?? STOCK_ALERTS.low_stock!)(productName, currentStock);
    const data = { productName, type, currentStock, minThreshold };
    this.notifyWithText({ type: 'stock_alert', ...text, data, sound: 'warning' });
  }

  notifyReturnedItem(item: ReturnedItem): void {
    const { tableNumber, productName, quantity, reason } = item;
    this.notifyWithText({
      type: 'item_cancelled',
      title: `Item Cancelado - Mesa ${tableNumber}`,
      message: `${quantity}x ${productName} cancelado. Motivo: ${reason}`,
      data: { ...item },
      sound: 'cancel_order.wav',
    });
  }

  notifyPrintFailure(orderId: number, message: string): void {
    this.notifyWithText({
      type: 'print_failed',
      title: 'Erro ao imprimir',
      message,
      data: { orderId },
      sound: 'error',
    });
  }

  /** Tells staff that the automatic backup has failed. Otherwise they would notice it only when they need a backup. */
  notifyBackupFailure(error: unknown): void {
    this.notifyWithText({
      type: 'backup_failed',
      title: 'O backup automático falhou',
      message: textFor(error),
      data: {},
      sound: 'error',
    });
  }

  /** Tells staff about a problem with the menu, for example that 99Food has refused it. */
  notifyOfMenu(title: string, lines: string[], marketplace?: string): void {
    const others = lines.length > NAMED_LINES ? [`E mais ${lines.length - NAMED_LINES}.`] : [];
    const message = [...lines.slice(0, NAMED_LINES), ...others].join(' ');
    afterCommit(() =>
      this.notifyWithText({ type: 'menu_differs', title, message, data: { marketplace }, sound: 'alert' }),
    );
  }

  /** Tells staff that another computer receives the marketplace's orders, and this one doesn't. */
  notifyServedElsewhere(marketplace: string): void {
    this.notifyWithText({
      type: 'served_elsewhere',
      title: `${marketplace} em outro computador`,
      message:
        'Para receber os pedidos aqui, assuma a loja nas configurações. No computador antigo, desconecte o WhatsApp e pause o cardápio digital: até lá, os clientes podem receber duas respostas.',
      data: { marketplace },
      sound: null,
    });
  }

  /**
   * Tells staff that an order's new status couldn't be sent to its marketplace, which may now cancel the order while
   * the kitchen prepares it.
   */
  notifyUnsentStatus(orderId: number): void {
    this.notifyWithText({
      type: 'status_unsent',
      title: 'Status não enviado',
      message: `O pedido #${orderId} mudou de status aqui, mas a plataforma ainda não sabe. Atualize-o também no painel dela.`,
      data: { orderId },
      sound: 'error',
    });
  }

  /**
   * Tells staff that an order from the web menu couldn't be stored yet, although its customer believes that it is being
   * prepared.
   */
  notifyWaitingWebOrder(customerName: string, reason: string): void {
    this.notifyWithText({
      type: 'order_waiting',
      title: 'Pedido do cardápio digital em espera',
      message: `O pedido de ${customerName} ainda não entrou. ${reason}`,
      data: {},
      sound: 'error',
    });
  }

  /**
   * Tells staff that a marketplace announced an order whose details can't be read yet. They should check it on the
   * marketplace's own page.
   */
  notifyUnreadOrder(marketplace: string, externalId: string): void {
    this.notifyWithText({
      type: 'order_waiting',
      title: `Pedido do ${marketplace} em espera`,
      message: `O pedido ${externalId} ainda não pôde ser lido. Confira no painel do ${marketplace}.`,
      data: {},
      sound: 'error',
    });
  }

  /**
   * Tells staff that an order opened the register with a balance of 0. They must record any cash already in the drawer.
   */
  notifyOpenedRegister(): void {
    const title = 'Caixa aberto com saldo inicial de R$ 0,00';
    const message = 'Um pedido abriu o caixa. Se há troco na gaveta, lance um suprimento.';
    afterCommit(() => this.notifyWithText({ type: 'register_opened', title, message, data: {}, sound: 'alert' }));
  }

  /** Shows a marketplace's message about one of its orders. */
  notifyOfPlatform(notice: PlatformNotice): void {
    afterCommit(() => this.notifyWithText(notice));
  }

  notifyOrderToCheck(id: number, title: string, message: string): void {
    const data = { orderId: String(id) };
    afterCommit(() => this.notifyWithText({ type: 'order_to_check', title, message, data, sound: 'alert' }));
  }

  /** Shows a notice on all screens and on the desktop. The settings can switch off its sound and the desktop notice. */
  private notifyWithText(notice: Notice & { title: string; message: string }): void {
    const { sounds, system } = this.getSettings();
    if (system) showDesktopNotice({ title: notice.title, body: notice.message, silent: !sounds });
    const told = { ...notice, sound: sounds ? notice.sound : null };
    this.unread?.push(told);
    announce('notification:new', told);
  }
}

export const notificationsService = new NotificationsService();
