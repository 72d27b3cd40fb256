import { randomUUID } from 'node:crypto';

import { sampleOrder, type SampleOrder } from './ifood-sample';
import { paint } from './picture';
import type { Answer, Route } from './stand-in';
import { type OrderTrouble, Trouble } from './trouble';

export interface IfoodOrder {
  id: string;
  details: SampleOrder;
  /** The order's status, which is the code of its last status event, such as DISPATCHED. */
  status: string;
  /** All requests of the restaurant for this order, in sequence: `confirm`, `dispatch`, `requestCancellation`... */
  actions: string[];
  /** The code that the customer tells the courier to get the food. */
  deliveryCode: string;
}

export interface IfoodDispute {
  id: string;
  orderId: string;
  /** The `metadata` of the event that opened the dispute, with the alternatives that the restaurant may offer. */
  request: Record<string, unknown> & { alternatives?: { id: string; type: string; metadata: object }[] };
  isOpen: boolean;
  answers: { action: string; body: Record<string, unknown> }[];
  /** The restaurant's last proposal, until the customer refuses it. */
  offered?: Record<string, unknown>;
}

const SHORT_CODES = {
  PLACED: 'PLC',
  CONFIRMED: 'CFM',
  PREPARATION_STARTED: 'PRS',
  READY_TO_PICKUP: 'RTP',
  DISPATCHED: 'DSP',
  CONCLUDED: 'CON',
  CANCELLED: 'CAN',
  CANCELLATION_REQUESTED: 'CAR',
  CANCELLATION_REQUEST_FAILED: 'CARF',
  DELIVERY_PICKUP_CODE_REQUESTED: 'DPCR',
  DELIVERY_DROP_CODE_REQUESTED: 'DDCR',
  HANDSHAKE_DISPUTE: 'HSD',
  HANDSHAKE_SETTLEMENT: 'HSS',
  DELIVERY_ADDRESS_CHANGE_REQUESTED: 'DAR',
  DELIVERY_ADDRESS_CHANGE_USER_CONFIRMED: 'DAU',
  DELIVERY_ADDRESS_CHANGE_ACCEPTED: 'DAA',
  DELIVERY_ADDRESS_CHANGE_DENIED: 'DAD',
  ASSIGN_DRIVER: 'ADR',
  COLLECTED: 'CLT',
  ARRIVED_AT_DESTINATION: 'AAD',
} as const;
export type IfoodEventCode = keyof typeof SHORT_CODES;

/** The events that change an order's status. */
const STATUSES: IfoodEventCode[] = [
  'PLACED',
  'CONFIRMED',
  'PREPARATION_STARTED',
  'READY_TO_PICKUP',
  'DISPATCHED',
  'CONCLUDED',
  'CANCELLED',
];

/** The requests that the restaurant may send for an order, and the event that follows each of them. */
const ACTIONS: Record<string, IfoodEventCode | undefined> = {
  confirm: 'CONFIRMED',
  startPreparation: 'PREPARATION_STARTED',
  readyToPickup: 'READY_TO_PICKUP',
  dispatch: 'DISPATCHED',
  requestCancellation: 'CANCELLED',
  acceptCancellation: 'CANCELLED',
  denyCancellation: undefined,
};

const CANCELLATION_REASONS = [
  { cancelCodeId: '501', description: 'PROBLEMAS DE SISTEMA' },
  { cancelCodeId: '503', description: 'ITEM INDISPONÍVEL' },
  { cancelCodeId: '506', description: 'RESTAURANTE SEM ENTREGADOR' },
];

const ACCEPTED: Answer = { status: 202 };
const refuse = (status: number, message: string): Answer => ({ status, body: { code: String(status), message } });

/** Stands in for iFood's orders, their events, and the disputes that customers open. */
export class IfoodOrders {
  private readonly byId = new Map<string, IfoodOrder>();
  readonly disputes = new Map<string, IfoodDispute>();
  private events: { id: string; merchantId: string; [field: string]: unknown }[] = [];
  private readonly trouble = new Trouble();
  /** If true, iFood accepts each request to cancel, but then refuses it with an event, and the order goes on. */
  refusesCancellations = false;
  private readonly merchantId: string;
  private readonly url: () => string;

  constructor(merchantId: string, url: () => string) {
    this.merchantId = merchantId;
    this.url = url;
  }

  get = (id: string): IfoodOrder | undefined => this.byId.get(id);

  get all(): IfoodOrder[] {
    return [...this.byId.values()];
  }

  /** Sets how often events and requests go wrong. A kind of trouble that isn't given never happens. */
  setTrouble(trouble: Partial<OrderTrouble>): void {
    this.trouble.set(trouble);
  }

  /** Places a customer's order. Orders differ in type, payment and size; any field can be set. */
  placeOrder(details: Partial<SampleOrder> = {}): IfoodOrder {
    const number = this.byId.size + 1;
    const id = randomUUID();
    const order: IfoodOrder = {
      id,
      details: { ...sampleOrder(id, number), ...details },
      status: '',
      actions: [],
      deliveryCode: String(1000 + number),
    };
    this.byId.set(id, order);
    this.sendEvent(id, 'PLACED');
    return order;
  }

  /** Adds an event to the next response, as if the platform, the customer or the courier had done something. */
  sendEvent(orderId: string, fullCode: IfoodEventCode, metadata: object = {}): void {
    const order = this.byId.get(orderId);
    if (order && STATUSES.includes(fullCode)) order.status = fullCode;
    this.events.push({
      id: randomUUID(),
      code: SHORT_CODES[fullCode],
      fullCode,
      orderId,
      merchantId: this.merchantId,
      createdAt: new Date().toISOString(),
      metadata,
    });
  }

  /** Opens a dispute. By default, the customer complains about a cold pizza with a photo, and would accept a refund. */
  openDispute(orderId: string, request: Partial<IfoodDispute['request']> = {}): IfoodDispute {
    const id = randomUUID();
    const url = `${this.url()}/order/v1.0/disputes/${id}/evidences/1`;
    const dispute: IfoodDispute = {
      id,
      orderId,
      isOpen: true,
      answers: [],
      request: {
        disputeId: id,
        action: 'CANCELLATION',
        message: 'O cliente quer cancelar o pedido',
        handshakeType: 'AFTER_DELIVERY',
        handshakeGroup: 'FOOD_QUALITY',
        expiresAt: new Date(Date.now() + 10 * 60_000).toISOString(),
        timeoutAction: 'ACCEPT_CANCELLATION',
        alternatives: [
          { id: randomUUID(), type: 'REFUND', metadata: { maxAmount: { value: '2000', currency: 'BRL' } } },
          {
            id: randomUUID(),
            type: 'ADDITIONAL_TIME',
            metadata: {
              allowedsAdditionalTimeInMinutes: [10, 20],
              allowedsAdditionalTimeReasons: ['HIGH_STORE_DEMAND', 'ORDER_OUT_FOR_DELIVERY'],
            },
          },
        ],
        metadata: {
          message: 'A pizza chegou fria',
          evidences: [{ url }],
          items: [{ name: 'Pizza', quantity: 1, amount: { value: '4500', currency: 'BRL' }, reason: 'Fria' }],
          acceptCancellationReasons: ['OTHER_REASONS'],
        },
        ...request,
      },
    };
    this.disputes.set(id, dispute);
    this.sendEvent(orderId, 'HANDSHAKE_DISPUTE', dispute.request);
    return dispute;
  }

  /**
   * Ends the dispute, or sends the customer's reply to the last proposal. If they refuse it, the restaurant must answer
   * again.
   */
  settleDispute(id: string, status: 'ACCEPTED' | 'REJECTED' | 'EXPIRED' | 'ALTERNATIVE_REPLIED'): void {
    const dispute = this.disputes.get(id)!;
    const { orderId, offered, request } = dispute;
    dispute.isOpen = status === 'REJECTED' && offered !== undefined;
    this.sendEvent(orderId, 'HANDSHAKE_SETTLEMENT', {
      disputeId: id,
      status,
      ...(offered && { selectedAlternative: offered }),
    });
    if (status === 'ACCEPTED' && !offered && request.action === 'CANCELLATION') this.sendEvent(orderId, 'CANCELLED');
    if (dispute.isOpen) delete dispute.offered;
  }

  readonly routes: Record<string, Route> = {
    'GET /order/v1.0/events:polling': ({ headers }) => {
      if (this.trouble.happens('failedPolls')) return refuse(503, 'Serviço indisponível');
      const merchants = String(headers['x-polling-merchants']).split(',');
      const list = this.trouble.deliver(this.events.filter(({ merchantId }) => merchants.includes(merchantId)));
      return list.length === 0 ? { status: 204 } : { status: 200, body: list };
    },
    'POST /order/v1.0/events/acknowledgment': ({ body }) => {
      if (!Array.isArray(body)) return refuse(400, 'Falta a lista de eventos');
      if (this.trouble.happens('failedAcknowledgements')) return refuse(500, 'Erro interno');
      const ids = (body as { id: string }[]).map(({ id }) => id);
      this.events = this.trouble.acknowledge(this.events, ids);
      return { status: 204 };
    },
    'GET /order/v1.0/orders/{id}': (_request, id) => {
      if (this.trouble.happens('failedDetails'))
        return refuse(this.trouble.chance() < 0.5 ? 404 : 500, 'Pedido indisponível');
      const order = this.byId.get(id);
      return order
        ? { status: 200, body: { ...order.details, orderStatus: order.status } }
        : refuse(404, 'Pedido não encontrado');
    },
    'GET /order/v1.0/orders/{id}/cancellationReasons': () => ({ status: 200, body: CANCELLATION_REASONS }),
    'POST /order/v1.0/orders/{id}/validatePickupCode': ({ body }, id) => {
      const { pickupCode, delivery } = this.byId.get(id)?.details ?? {};
      return this.checkCode(body.pickupCode, pickupCode ?? delivery?.pickupCode);
    },
    'POST /order/v1.0/orders/{id}/validateDeliveryCode': ({ body }, id) =>
      this.checkCode(body.deliveryCode, this.byId.get(id)?.deliveryCode),
    'POST /order/v1.0/orders/{id}/{action}': (_request, id, action) => this.act(id, action),
    'POST /order/v1.0/disputes/{id}/alternatives/{alternative}': ({ body }, id, alternative) => {
      const choice = this.disputes.get(id)?.request.alternatives?.find((offer) => offer.id === alternative);
      if (!choice) return refuse(404, 'Alternativa não encontrada');
      return this.answerDispute(id, 'alternative', body, { ...choice, ...body });
    },
    'POST /order/v1.0/disputes/{id}/{action}': ({ body }, id, action) =>
      action === 'accept' || action === 'reject'
        ? this.answerDispute(id, action, body)
        : refuse(404, 'Resposta desconhecida'),
    'GET /order/v1.0/disputes/{id}/evidences/{number}': (_request, id, number) => ({
      status: 200,
      body: paint(id + number),
    }),
  };

  private act(id: string, action: string): Answer {
    const order = this.byId.get(id);
    if (!order || !(action in ACTIONS)) return refuse(404, 'Pedido não encontrado');
    if (order.status === 'CANCELLED') return refuse(409, 'O pedido foi cancelado');
    if (order.actions.includes(action)) return refuse(409, 'O pedido já está assim');
    if (this.trouble.happens('failedActions')) return refuse(503, 'Serviço indisponível');
    order.actions.push(action);
    const isRefused = this.refusesCancellations && action === 'requestCancellation';
    const event = isRefused ? 'CANCELLATION_REQUEST_FAILED' : ACTIONS[action];
    if (event) this.sendEvent(id, event);
    return ACCEPTED;
  }

  private answerDispute(id: string, action: string, body: Record<string, unknown>, offered?: object): Answer {
    const dispute = this.disputes.get(id);
    if (!dispute) return refuse(404, 'Disputa não encontrada');
    if (!dispute.isOpen) return refuse(409, 'A disputa já foi respondida');
    dispute.answers.push({ action, body });
    if (offered) dispute.offered = { ...offered };
    this.settleDispute(id, offered ? 'ALTERNATIVE_REPLIED' : action === 'accept' ? 'ACCEPTED' : 'REJECTED');
    return ACCEPTED;
  }

  private checkCode(given: unknown, expected: string | undefined): Answer {
    return given === expected ? { status: 204 } : refuse(400, 'Código inválido');
  }
}
