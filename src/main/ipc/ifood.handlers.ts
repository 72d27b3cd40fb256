/*
 * Connects the iFood channels to the iFood service in four groups: the store connection, orders,
 * disputes and the catalog. Actions go through `attempt`, so the screen gets `success: false` when
 * they fail. Several reads use `attemptOr` instead, which answers a failure with a fallback of the
 * shape the screen expects. The `'staff'` argument opens a channel to all staff; a channel without
 * it is not opened that way.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { ifoodService } from '../services/ifood/ifood.service';
import { attempt, attemptOr } from './attempt';
import { registerIFoodCatalogHandlers } from './ifood-catalog.handlers';
import { handle } from './register';

export function registerIFoodHandlers(): void {
  registerPairingHandlers();
  registerOrderHandlers();
  registerDisputeHandlers();
  registerIFoodCatalogHandlers();
}

/**
 * Of the requests about the connection and the store, just the two that read a status are open to
 * all staff. Connecting, disconnecting and changing settings are not.
 */
function registerPairingHandlers(): void {
  // Runs without `attempt`, so an error thrown here rejects the request.
  handle(IpcChannel.IFOOD_STATUS, () => ifoodService.getStatus(), 'staff');
  // The result of the token check is reduced to true or false, so the answer doesn't carry the
  // token value itself. If the check throws, the request is rejected instead of answering
  // `success: false`.
  handle(IpcChannel.IFOOD_TEST_CONNECTION, async () => ({
    success: Boolean(await ifoodService.ensureValidToken()),
  }));
  handle(IpcChannel.IFOOD_GENERATE_USER_CODE, () =>
    attempt('IFood', 'Erro ao gerar User Code', () => ifoodService.generateUserCode()),
  );
  handle(IpcChannel.IFOOD_CONNECT, (_event, pairing) =>
    attempt('IFood', 'Erro na autenticação', () => ifoodService.authenticate(pairing)),
  );
  handle(IpcChannel.IFOOD_SELECT_MERCHANT, (_event, choice) =>
    attempt('IFood', 'Erro ao selecionar loja', () => ifoodService.selectMerchant(choice)),
  );
  handle(IpcChannel.IFOOD_DISCONNECT, () =>
    attempt('IFood', 'Erro ao desconectar do iFood', () => ifoodService.disconnect()),
  );
  handle(IpcChannel.IFOOD_TAKE_OVER, () => attempt('IFood', 'Erro ao assumir a loja', () => ifoodService.takeOver()));
  handle(IpcChannel.IFOOD_UPDATE_SETTINGS, (_event, change) =>
    attempt('IFood', 'Erro ao salvar configurações', () => ifoodService.updateSettings(change)),
  );
  handle(
    IpcChannel.IFOOD_GET_MERCHANT_STATUS,
    () => attempt('IFood', 'Erro ao buscar status da loja', () => ifoodService.getMerchantStatus()),
    'staff',
  );
  handle(IpcChannel.IFOOD_SET_MERCHANT_STATUS, (_event, change) =>
    attempt('IFood', 'Erro ao alterar status da loja', () => ifoodService.setMerchantStatus(change)),
  );
}

/** Requests about orders from iFood. All staff may send them. */
function registerOrderHandlers(): void {
  handle(
    IpcChannel.IFOOD_DISPATCH,
    (_event, order) => attempt('IFood', 'Erro ao despachar pedido', () => ifoodService.dispatchOrder(order)),
    'staff',
  );
  handle(
    IpcChannel.IFOOD_READY_TO_PICKUP,
    (_event, order) => attempt('IFood', 'Erro ao marcar pronto', () => ifoodService.readyToPickupOrder(order)),
    'staff',
  );
  // A failure gives an empty list, so the screen can always loop over the answer. An empty list
  // can therefore also mean that the lookup failed.
  handle(
    IpcChannel.IFOOD_GET_CANCELLATION_REASONS,
    (_event, order) =>
      attemptOr([], 'IFood', 'Erro ao buscar motivos', () => ifoodService.getCancellationReasons(order)),
    'staff',
  );
  handle(
    IpcChannel.IFOOD_REQUEST_CANCELLATION,
    (_event, cancellation) =>
      attempt('IFood', 'Erro ao cancelar no iFood', () => ifoodService.requestCancellation(cancellation)),
    'staff',
  );
  handle(
    IpcChannel.IFOOD_RESPOND_CANCELLATION,
    (_event, answer) =>
      attempt('IFood', 'Erro ao responder cancelamento', () => ifoodService.respondToCancellationRequest(answer)),
    'staff',
  );
  handle(
    IpcChannel.IFOOD_VALIDATE_CODE,
    (_event, handOver) =>
      attempt('IFood', 'Erro ao validar código do pedido', () => ifoodService.validateOrderCode(handOver)),
    'staff',
  );
}

/**
 * Disputes are open to all staff, like orders. The three reads fall back to an empty value, while
 * the other requests report their failure.
 */
function registerDisputeHandlers(): void {
  handle(
    IpcChannel.IFOOD_LIST_DISPUTES,
    () => attemptOr([], 'IFood', 'Erro ao listar disputas', () => ifoodService.listDisputes()),
    'staff',
  );
  // The request's argument is the id itself, not an object that holds it. Null stands for a failed
  // lookup.
  handle(
    IpcChannel.IFOOD_GET_DISPUTE,
    (_event, id) => attemptOr(null, 'IFood', 'Erro ao obter disputa', () => ifoodService.getDispute(id)),
    'staff',
  );
  // The fallback has the same two fields as a real count, so a counter on the screen shows 0 after
  // a failure instead of breaking on missing fields.
  handle(
    IpcChannel.IFOOD_COUNT_PENDING_DISPUTES,
    () =>
      attemptOr({ pending: 0, resolvedUnread: 0 }, 'IFood', 'Erro ao contar disputas', () =>
        ifoodService.countPendingDisputes(),
      ),
    'staff',
  );
  handle(
    IpcChannel.IFOOD_ACKNOWLEDGE_DISPUTE,
    (_event, dispute) =>
      attempt('IFood', 'Erro ao marcar disputa como lida', () => ifoodService.acknowledgeDispute(dispute)),
    'staff',
  );
  handle(
    IpcChannel.IFOOD_RESPOND_DISPUTE,
    (_event, answer) => attempt('IFood', 'Erro ao responder disputa', () => ifoodService.respondDispute(answer)),
    'staff',
  );
  handle(
    IpcChannel.IFOOD_FETCH_EVIDENCE,
    (_event, picture) =>
      attempt('IFood', 'Erro ao processar proxy de imagem', () => ifoodService.fetchEvidence(picture)),
    'staff',
  );
}
