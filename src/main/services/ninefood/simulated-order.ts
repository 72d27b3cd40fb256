/*
 * Sends an invented order through the same reader and intake as a real one, so a trial shows what
 * staff would see with 99Food. The id's prefix is the only mark of a sample, and `isSimulated`
 * relies on it. The order is stored first, because the check for confirmation needs the stored
 * order.
 */
import { loggerService } from '../logger.service';
import { storeIncomingOrder } from '../marketplaces/intake';
import { followStatus } from '../marketplaces/orders';
import { ninefoodOrders } from './events';
import { readNinefoodOrder } from './order-reader';

/**
 * Changing this would make `isSimulated` miss samples that are already stored.
 */
const PREFIX = 'SIM_';

/** True for a sample order. 99Food doesn't know it and must not be sent its status. */
export const isSimulated = (externalOrderId: string): boolean => externalOrderId.startsWith(PREFIX);

/** Creates a sample order, so that staff can try out what happens when 99Food sends one. */
export function simulateOrder(): { orderId: string } {
  // The time in milliseconds gives each trial a new id, unless two start within the same
  // millisecond.
  const orderId = PREFIX + Date.now();
  loggerService.info('99Food', `Simulando novo pedido 99Food mock com ID ${orderId}...`);
  const { order } = storeIncomingOrder(readNinefoodOrder(orderId, sampleDetails()));
  // 99Food can't report on an order it doesn't know, so the confirmation is applied here.
  if (ninefoodOrders.wantsConfirmation(order)) followStatus(orderId, 'confirmed');
  return { orderId };
}

/**
 * Gives 10 to 99, so there are always two digits and no leading zero.
 */
const twoDigits = (): number => 10 + Math.floor(Math.random() * 90);

/**
 * Amounts are in cents, as the reader expects: 2500 + 700 = 3200 for the dishes, plus 500 for
 * delivery, makes 3700, or R$ 37,00.
 */
const sampleDetails = () => ({
  order_index: twoDigits(),
  remark: 'Caprichar no molho da casa e mandar a maionese separada, por favor!',
  pay_method: 'ONLINE',
  pay_channel: 150,
  handover_code: `${twoDigits()}-${twoDigits()}`,
  delivery_type: 2,
  shop_paid_money: 0,
  price: { order_price: 3200, real_price: 3700, real_pay_price: 3700, delivery_price: 500, items_discount: 0 },
  receive_address: {
    name: 'Cliente Simulado',
    phone: '11999990000',
    poi_address: 'Avenida Paulista, 1000 - Bela Vista',
    city: 'São Paulo',
    poi_lat: -23.5646,
    poi_lng: -46.6527,
  },
  order_items: [
    {
      app_item_id: '',
      name: 'Hambúrguer Gourmet Double',
      sku_price: 2500,
      total_price: 2500,
      amount: 1,
      remark: 'Carne ao ponto',
      sub_item_list: [{ name: 'Bacon fatiado extra', sku_price: 350, amount: 1 }],
    },
    {
      app_item_id: '',
      name: 'Suco de Laranja 500ml',
      sku_price: 700,
      total_price: 700,
      amount: 1,
      remark: 'Sem açúcar e com gelo',
      sub_item_list: [],
    },
  ],
});
