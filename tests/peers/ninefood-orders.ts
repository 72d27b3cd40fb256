import { randomUUID } from 'node:crypto';

import { sampleOrder, type SampleOrder } from './ninefood-sample';
import type { Answer, RecordedRequest, Route } from './stand-in';
import { type OrderTrouble, Trouble } from './trouble';

type Status = 'new' | 'confirmed' | 'ready' | 'delivered' | 'cancelled';

export interface NinefoodOrder {
  /** It has 19 digits. */
  id: string;
  details: SampleOrder;
  status: Status;
  /** What the restaurant has reported so far: `confirm`, `ready`, `delivered` or `cancel`. */
  actions: string[];
  /** The ids of the customer's last cancellation request and last refund request. */
  applyIds: { cancel?: string; refund?: string };
  /** The restaurant's answers to these requests. */
  answers: Record<string, unknown>[];
}

/**
 * The number of each status, which is in the event ORDER_STATUS_CHANGED, and the names of further events that 99Food
 * sends for some statuses.
 */
const STATUSES: Record<Status, { number: number; events: string[] }> = {
  new: { number: 1, events: ['orderNew'] },
  confirmed: { number: 2, events: [] },
  ready: { number: 3, events: [] },
  delivered: { number: 4, events: ['orderFinish', 'ORDER_COMPLETED'] },
  cancelled: { number: 5, events: ['orderCancel'] },
};
const ACTIONS: Record<string, Status> = {
  confirm: 'confirmed',
  ready: 'ready',
  delivered: 'delivered',
  cancel: 'cancelled',
};

const accept = (data?: unknown): Answer => ({ status: 200, body: { errno: 0, errmsg: 'ok', data } });
const refuse = (errno: number, errmsg: string): Answer => ({ status: 200, body: { errno, errmsg } });

/** Reads an id from a request's JSON. It must be a number with all its digits, because 99Food accepts no text there. */
const numberIn = ({ text }: RecordedRequest, name: string): string | undefined =>
  new RegExp(`"${name}":(\\d+)`).exec(text)?.[1];

/** Stands in for 99Food's orders, and for the events about them, which wait at the central server. */
export class NinefoodOrders {
  private readonly byId = new Map<string, NinefoodOrder>();
  private applyCount = 0;
  private events: { id: string; [field: string]: unknown }[] = [];
  private readonly trouble = new Trouble();

  get = (id: string): NinefoodOrder | undefined => this.byId.get(id);

  get all(): NinefoodOrder[] {
    return [...this.byId.values()];
  }

  /** Makes requests and events fail with the given probabilities. Those that aren't given never fail. */
  setTrouble(trouble: Partial<OrderTrouble>): void {
    this.trouble.set(trouble);
  }

  /** Places a customer's order. The sample orders differ in payment and size. Any field can be replaced. */
  placeOrder(details: Partial<SampleOrder> = {}): NinefoodOrder {
    const number = this.byId.size + 1;
    // Text, because a JavaScript number would round the 19 digits, and all orders would get the same id.
    const id = String(5_764_607_523_034_880_000n + BigInt(number));
    const order: NinefoodOrder = {
      id,
      details: { ...sampleOrder(number), ...details },
      status: 'new',
      actions: [],
      applyIds: {},
      answers: [],
    };
    this.byId.set(id, order);
    this.move(order, 'new');
    return order;
  }

  /** Sets an order's status, as 99Food or the courier does, and sends the events about it. */
  move(order: NinefoodOrder, status: Status): void {
    order.status = status;
    const { number, events } = STATUSES[status];
    for (const event of events) this.sendEvent(order.id, event);
    if (status !== 'new') this.sendEvent(order.id, 'ORDER_STATUS_CHANGED', { status: number });
  }

  /** Sends a customer's request to cancel an order or to refund money. */
  askFor(what: 'cancel' | 'refund', orderId: string, reason = ''): void {
    const apply_id = 1_152_921_654_813_328_200n + BigInt(++this.applyCount);
    this.byId.get(orderId)!.applyIds[what] = String(apply_id);
    const type = what === 'cancel' ? 'orderCancelApply' : 'orderRefundApply';
    this.sendEvent(orderId, type, { apply_id, apply_reason: reason });
  }

  /**
   * Sends an event about an order. The order's id is always in the payload, and in every second event also beside it.
   */
  sendEvent(orderId: string, type: string, told: object = {}): void {
    const isOutside = this.events.length % 2 === 0;
    this.events.push({
      id: randomUUID(),
      eventType: type,
      createdAt: new Date().toISOString(),
      ...(isOutside && { orderId }),
      payload: { type, data: { order_id: BigInt(orderId), ...told } },
    });
  }

  /** Sends an event that isn't about an order. */
  sendStoreEvent(type: string, data: object): void {
    this.events.push({
      id: randomUUID(),
      eventType: type,
      createdAt: new Date().toISOString(),
      payload: { type, data },
    });
  }

  /** The central server's answer to a poll. Events are listed again and again until they are acknowledged. */
  readQueue(): Answer {
    if (this.trouble.happens('failedPolls')) return { status: 503, body: { error: 'Serviço indisponível' } };
    return { status: 200, body: { success: true, events: this.trouble.deliver(this.events) } };
  }

  acknowledge(ids: string[]): Answer {
    if (this.trouble.happens('failedAcknowledgements')) return { status: 500, body: { error: 'Erro interno' } };
    this.events = this.trouble.acknowledge(this.events, ids);
    return { status: 200, body: { success: true } };
  }

  readonly routes: Record<string, Route> = {
    'GET /v1/order/order/detail': (request) => {
      const order = this.asked(request);
      if (!order) return refuse(20001, 'Pedido não encontrado');
      if (!this.trouble.happens('failedDetails'))
        return accept({ order_id: BigInt(order.id), order_info: order.details });
      return this.trouble.chance() < 0.5 ? refuse(10005, 'Limite de chamadas') : { status: 500 };
    },
    'POST /v1/order/order/confirm': (request) => this.act(request, 'confirm'),
    'GET /v1/order/order/ready': (request) => this.act(request, 'ready'),
    'GET /v1/order/order/delivered': (request) => this.act(request, 'delivered'),
    'POST /v1/order/order/cancel': (request) => this.act(request, 'cancel'),
    'POST /v1/order/apply/{kind}': (request, kind) => {
      const order = this.asked(request);
      const applyId = numberIn(request, 'apply_id');
      if (!order || !applyId || order.applyIds[kind as 'cancel' | 'refund'] !== applyId) {
        return refuse(20001, 'Solicitação não encontrada');
      }
      order.answers.push({ ...request.body, order_id: order.id, apply_id: applyId });
      if (kind === 'cancel' && request.body.agree === true) this.move(order, 'cancelled');
      return accept();
    },
  };

  private asked(request: RecordedRequest): NinefoodOrder | undefined {
    const id = new URLSearchParams(request.path.split('?')[1]).get('order_id') ?? numberIn(request, 'order_id');
    return this.byId.get(id ?? '');
  }

  private act(request: RecordedRequest, action: string): Answer {
    const order = this.asked(request);
    if (!order) return refuse(20001, 'Pedido não encontrado');
    if (order.status === 'cancelled') return refuse(20002, 'O pedido foi cancelado');
    if (order.actions.includes(action)) return refuse(20003, 'O pedido já está assim');
    if (this.trouble.happens('failedActions')) return { status: 503 };
    order.actions.push(action);
    this.move(order, ACTIONS[action]!);
    return accept();
  }
}
