const NAMES = ['Caio Prado', 'Inês', 'Tomás Brandão', 'Zélia Sá'];

/** Online, cash at the door, by card there, and from the customer's wallet. */
const PAYMENTS = [
  { pay_type: 1 },
  { pay_type: 2 },
  { pay_type: 3 },
  { pay_type: 4 },
  { pay_method: 'ONLINE', pay_channel: 150 },
];

export type SampleOrder = ReturnType<typeof sampleOrder>;

/** An order as 99Food describes it, in cents; its number decides what is in it. */
export function sampleOrder(number: number) {
  const burgers = 1 + (number % 3);
  const order_price = burgers * 2850 + 700;
  return {
    order_index: number,
    remark: number % 4 ? '' : 'Sem contato',
    ...(PAYMENTS[number % PAYMENTS.length] as { pay_type?: number; pay_method?: string; pay_channel?: number }),
    handover_code: String(3000 + number),
    delivery_type: 1,
    shop_paid_money: 0,
    price: {
      order_price,
      real_price: order_price + 500,
      real_pay_price: order_price + 300,
      delivery_price: 500,
      items_discount: 200,
    },
    receive_address: {
      name: NAMES[number % NAMES.length]!,
      phone: `1197${String(number % 40).padStart(7, '0')}`,
      poi_address: `Rua das Acácias, ${number}`,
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
