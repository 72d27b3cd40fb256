import { randomUUID } from 'node:crypto';

import { sampleOrder, type SampleOrder } from './ninefood-sample';
import type { Answer, RecordedRequest, Route } from './stand-in';
import { type OrderTrouble, Trouble } from './trouble';

type Status = 'new' | 'confirmed' | 'ready' | 'delivered' | 'cancelled';

export interface NinefoodOrder {
  /** 19 digits. */
  id: string;
  details: SampleOrder;
  status: Status;
  /** What the restaurant told, each time: `confirm`, `ready`, `delivered`, `cancel`. */
  actions: string[];
  /** The numbers of its customer's last wishes. */
  applyIds: { cancel?: string; refund?: string };
  /** What the restaurant answered to them. */
  answers: Record<string, unknown>[];
}

/** Each status has its number; some have an event of their own besides, and those have had more than one name. */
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

/** In a body, an id must be a number with all its digits: 99Food takes no text there. */
const numberIn = ({ text }: RecordedRequest, name: string): string | undefined =>
  new RegExp(`"${name}":(\\d+)`).exec(text)?.[1];

/** Orders, their customers, and what 99Food tells of them to whoever speaks for the store. */
export class NinefoodOrders {
  private readonly byId = new Map<string, NinefoodOrder>();
  private applyCount = 0;
  private events: { id: string; [field: string]: unknown }[] = [];
  private readonly trouble = new Trouble();

  get = (id: string): NinefoodOrder | undefined => this.byId.get(id);

  get all(): NinefoodOrder[] {
    return [...this.byId.values()];
  }

  /** What isn't named goes well. */
  setTrouble(trouble: Partial<OrderTrouble>): void {
    this.trouble.set(trouble);
  }

  /** A customer orders. Orders differ in payment and size; any field may be given. */
  placeOrder(details: Partial<SampleOrder> = {}): NinefoodOrder {
    const number = this.byId.size + 1;
    // As numbers, all of one evening would be the same one.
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

  /** How far the platform or the courier says an order is. */
  move(order: NinefoodOrder, status: Status): void {
    order.status = status;
    const { number, events } = STATUSES[status];
    for (const event of events) this.sendEvent(order.id, event);
    if (status !== 'new') this.sendEvent(order.id, 'ORDER_STATUS_CHANGED', { status: number });
  }

  /** The customer wants the order called off, or money back. */
  askFor(what: 'cancel' | 'refund', orderId: string, reason = ''): void {
    const apply_id = 1_152_921_654_813_328_200n + BigInt(++this.applyCount);
    this.byId.get(orderId)!.applyIds[what] = String(apply_id);
    const type = what === 'cancel' ? 'orderCancelApply' : 'orderRefundApply';
    this.sendEvent(orderId, type, { apply_id, apply_reason: reason });
  }

  /** The order's number stands beside the event or inside of it. */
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

  /** An event about the store, not about an order. */
  sendStoreEvent(type: string, data: object): void {
    this.events.push({
      id: randomUUID(),
      eventType: type,
      createdAt: new Date().toISOString(),
      payload: { type, data },
    });
  }

  /** The central server hands them out again until they are acknowledged. */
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
