/*
 * Connects the 99Food channels to its service in three groups: the store, disputes and the
 * catalog. The file's own `handle` wraps the imported one and replaces a missing or null first
 * argument with `{}`, so handlers that destructure their argument don't throw before `attempt`
 * starts. The wrapper passes on just that first argument, so a handler here can't receive a second
 * one. Actions report failure with `success: false`, while dispute reads return a fallback value.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { ninefoodService } from '../services/ninefood/ninefood.service';
import { attempt, attemptOr } from './attempt';
import { handle as register } from './register';

/** Like `register`, but if a request has no argument, its handler gets an empty object instead of undefined. */
const handle: typeof register = (channel, handler, access) =>
  register(channel, (caller, ...args) => handler(caller, ...([args[0] ?? {}] as typeof args)), access);

export function registerNineFoodHandlers(): void {
  registerStoreHandlers();
  // This is the function of this file. The iFood handlers have one with the same name, but neither
  // is exported, so they don't clash.
  registerDisputeHandlers();
  registerCatalogHandlers();
}

/**
 * Just the two status reads are open to all staff. Connecting the shop, changing its status or
 * settings and simulating an order are not.
 */
function registerStoreHandlers(): void {
  // The one handler in this group without `attempt`: an error here rejects the request.
  handle(IpcChannel.NINEFOOD_STATUS, () => ninefoodService.getStatus(), 'staff');
  // Thanks to the wrapper, a request without options calls the service with `{}`.
  handle(IpcChannel.NINEFOOD_GET_BIND_URL, (_event, options) =>
    attempt('99Food', 'Erro ao obter link de vinculação', () => ninefoodService.getBindUrl(options)),
  );
  handle(IpcChannel.NINEFOOD_CONNECT, (_event, choice) =>
    attempt('99Food', 'Falha ao autenticar', () => ninefoodService.connect(choice)),
  );
  handle(IpcChannel.NINEFOOD_BIND_DIRECT, (_event, shop) =>
    attempt('99Food', 'Erro no bind direto', () => ninefoodService.bindDirect(shop)),
  );
  handle(IpcChannel.NINEFOOD_DISCONNECT, () =>
    attempt('99Food', 'Erro ao desconectar integração', () => ninefoodService.disconnect()),
  );
  handle(IpcChannel.NINEFOOD_TAKE_OVER, () =>
    attempt('99Food', 'Erro ao assumir a loja', () => ninefoodService.takeOver()),
  );
  handle(IpcChannel.NINEFOOD_UPDATE_SETTINGS, (_event, change) =>
    attempt('99Food', 'Erro ao salvar configurações', () => ninefoodService.updateSettings(change)),
  );
  handle(
    IpcChannel.NINEFOOD_GET_MERCHANT_STATUS,
    () => attempt('99Food', 'Erro ao obter status da loja', () => ninefoodService.getMerchantStatus()),
    'staff',
  );
  handle(IpcChannel.NINEFOOD_SET_MERCHANT_STATUS, (_event, change) =>
    attempt('99Food', 'Erro ao alterar status da loja', () => ninefoodService.setMerchantStatus(change)),
  );
  handle(IpcChannel.NINEFOOD_SET_CONFIRM_METHOD, (_event, change) =>
    attempt('99Food', 'Erro ao alterar método de confirmação', () => ninefoodService.setConfirmMethod(change)),
  );
  handle(IpcChannel.NINEFOOD_SIMULATE_ORDER, () =>
    attempt('99Food', 'Erro ao simular pedido mock 99Food', () => ninefoodService.simulateOrder()),
  );
}

/** Answering disputes is part of handling orders, so all staff may send these requests, not just managers. */
function registerDisputeHandlers(): void {
  // A failure gives an empty list, so a screen can't tell it from having no disputes; the text
  // passed along describes the error.
  handle(
    IpcChannel.NINEFOOD_LIST_DISPUTES,
    () => attemptOr([], '99Food', 'Erro ao listar disputas', () => ninefoodService.listDisputes()),
    'staff',
  );
  // Here the argument is the id itself, not an object. A failed lookup gives null.
  handle(
    IpcChannel.NINEFOOD_GET_DISPUTE,
    (_event, id) => attemptOr(null, '99Food', 'Erro ao obter disputa', () => ninefoodService.getDispute(id)),
    'staff',
  );
  handle(
    IpcChannel.NINEFOOD_RESPOND_DISPUTE,
    (_event, answer) => attempt('99Food', 'Erro ao responder disputa', () => ninefoodService.respondDispute(answer)),
    'staff',
  );
  // The fallback mirrors the two fields of a real count, so the screen can read both after a
  // failure and shows zeros.
  handle(
    IpcChannel.NINEFOOD_COUNT_PENDING_DISPUTES,
    () =>
      attemptOr({ pending: 0, resolvedUnread: 0 }, '99Food', 'Erro ao contar disputas', () =>
        ninefoodService.countPendingDisputes(),
      ),
    'staff',
  );
  // Uses `attempt` and not a fallback, because the sender has to know whether the dispute was
  // really marked as read.
  handle(
    IpcChannel.NINEFOOD_ACKNOWLEDGE_DISPUTE,
    (_event, dispute) =>
      attempt('99Food', 'Erro ao marcar disputa como lida', () => ninefoodService.acknowledgeDispute(dispute)),
    'staff',
  );
}

/**
 * None of the catalog requests is opened to all staff, and each runs inside `attempt`.
 */
function registerCatalogHandlers(): void {
  // Read once, at registration. The handlers keep using this object, and they call its methods
  // through it so that `this` stays correct.
  const { catalog } = ninefoodService;
  handle(IpcChannel.NINEFOOD_SYNC_CATALOG, () =>
    attempt('99Food', 'Erro ao sincronizar cardápio local com 99Food', () => catalog.syncLocalToNinefood()),
  );
  handle(IpcChannel.NINEFOOD_DOWNLOAD_CATALOG, (_event, options) =>
    attempt('99Food', 'Erro ao baixar catálogo do 99Food', () => catalog.downloadCatalogFromNinefood(options)),
  );
  // The two price changes belong to `catalog.prices`; the other catalog requests go to `catalog`
  // directly.
  handle(IpcChannel.NINEFOOD_ADJUST_CATEGORY_PRICES, (_event, change) =>
    attempt('99Food', 'Erro em adjustCategoryPrices', () => catalog.prices.adjustCategoryPrices(change)),
  );
  handle(IpcChannel.NINEFOOD_ADJUST_PRODUCTS_PRICES, (_event, change) =>
    attempt('99Food', 'Erro em adjustProductsPrices', () => catalog.prices.adjustProductsPrices(change)),
  );
  // Without an argument the wrapper supplies `{}`, so `categoryId` is undefined and the call still
  // happens inside `attempt`.
  handle(IpcChannel.NINEFOOD_UPDATE_CATEGORY, (_event, { categoryId }) =>
    attempt('99Food', 'Erro ao atualizar categoria', () => catalog.updateCategory(categoryId)),
  );
  // The id and the status are passed by position, unlike the iFood handler of this kind, which
  // hands over the whole change object.
  handle(IpcChannel.NINEFOOD_UPDATE_CATEGORY_STATUS, (_event, { categoryId, status }) =>
    attempt('99Food', 'Erro ao atualizar status da categoria', () => catalog.updateCategoryStatus(categoryId, status)),
  );
  handle(IpcChannel.NINEFOOD_UPDATE_ITEM, (_event, { productId }) =>
    attempt('99Food', 'Erro ao atualizar item no 99Food', () => catalog.updateItem(productId)),
  );
  handle(IpcChannel.NINEFOOD_UPDATE_ITEM_STATUS, (_event, { productId, status }) =>
    attempt('99Food', 'Erro ao atualizar status do item', () => catalog.updateItemStatusQuick(productId, status)),
  );
  handle(IpcChannel.NINEFOOD_UPDATE_MODIFIER_GROUP, (_event, { extraGroupId }) =>
    attempt('99Food', 'Erro ao atualizar grupo de modificadores', () => catalog.updateModifierGroup(extraGroupId)),
  );
}
