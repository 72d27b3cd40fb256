const NAMES = ['Caio Prado', 'Inês', 'Tomás Brandão', 'Zélia Sá'];

const CASH = 2;
const HIDDEN = 'privacy protection';

export type SampleOrder = ReturnType<typeof sampleOrder>;

/** An order's details in 99Food's format, with prices in cents. Its content depends on the order's number. */
export function sampleOrder(number: number) {
  const burgers = 1 + (number % 3);
  const order_price = burgers * 2850 + 700;
  /** 1 is online, 2 is cash at the door, 3 is by card at the door, 4 is the customer's wallet in the app. */
  const pay_type = 1 + (number % 4);
  const isPickup = number % 5 === 0;
  /** True if 99Food's own courier delivers. The restaurant doesn't get the customer's name and address then. */
  const isNinefoodCourier = number % 5 === 3;
  const delivery_price = isPickup ? 0 : 500;
  return {
    order_index: number,
    remark: number % 4 ? '' : 'Sem contato',
    pay_type,
    change_for: pay_type === CASH ? 10_000 : 0,
    handover_code: String(3000 + number),
    fulfillment_mode: isPickup ? 1 : 0,
    delivery_type: isNinefoodCourier ? 1 : 2,
    price: {
      order_price,
      items_discount: 200,
      delivery_discount: isNinefoodCourier ? 400 : 0,
      shop_paid_money: 0,
      ...(!isNinefoodCourier && {
        delivery_price,
        real_price: order_price + delivery_price,
        real_pay_price: order_price + delivery_price - 200,
      }),
    },
    receive_address: {
      name: isNinefoodCourier ? HIDDEN : NAMES[number % NAMES.length]!,
      phone: isNinefoodCourier ? `000****${1400 + number}` : `1197${String(number % 40).padStart(7, '0')}`,
      poi_address: isNinefoodCourier ? HIDDEN : `Rua das Acácias, ${number}`,
      city: 'São Paulo',
      poi_lat: -23.55,
      poi_lng: -46.63,
    },
    order_items: [
      {
        app_item_id: '',
        name: 'X-Burguer',
        sku_price: 2500,
        total_price: burgers * 2850,
        amount: burgers,
        remark: 'Sem cebola',
        sub_item_list: [{ name: 'Bacon', sku_price: 350, amount: 1 }],
      },
      {
        app_item_id: '',
        name: 'Suco de Laranja',
        sku_price: 700,
        total_price: 700,
        amount: 1,
        remark: '',
        sub_item_list: [] as { name: string; sku_price: number; amount: number }[],
      },
    ],
  };
}
