/**
 * Builds a complete order from an id and a running number. Remainders of the number choose the
 * customer, the size, the payment and the kind of order, so consecutive numbers give varied orders
 * and the same number gives the same content apart from the times. The amounts are computed first,
 * and the payment is then made to match the order's total.
 */
const NAMES = ['Bia Nogueira', 'José Antônio', 'Lívia', 'Rui Sá'];

/**
 * Returns one of three payments, in turn: online at iFood without a named method, online by card, or in cash on
 * delivery. iFood's payouts are tested with the first kind.
 */
const payments = (number: number, total: number) =>
  [
    { prepaid: total, pending: 0, methods: [] },
    {
      prepaid: total,
      pending: 0,
      methods: [{ method: 'CREDIT', type: 'ONLINE', value: total, card: { brand: 'VISA' } }],
    },
    {
      prepaid: 0,
      pending: total,
      methods: [{ method: 'CASH', type: 'OFFLINE', value: total, cash: { changeFor: total + 20 } }],
    },
  ][number % 3]!;

const inMinutes = (minutes: number): string => new Date(Date.now() + minutes * 60_000).toISOString();

/**
 * Derived from the function's result, so a field added there also becomes part of this type.
 */
export type SampleOrder = ReturnType<typeof sampleOrder>;

/** An order in iFood's form. `number` decides what was ordered, how it is paid, and whether it is delivered. */
export function sampleOrder(id: string, number: number) {
  const pizzas = 1 + (number % 3);
  // Every fifth order is picked up by the customer.
  const isDelivery = number % 5 > 0;
  // A pizza costs 45 plus 5 for its crust, which is 3 and two portions of Catupiry at 1. The 12 is
  // the drink. These numbers must agree with the items below.
  const subTotal = pizzas * 50 + 12;
  const deliveryFee = isDelivery ? 8 : 0;
  // A multiple of 10 is also a multiple of 5, so a scheduled order is always a pickup, never a
  // delivery.
  const isForTomorrow = number % 10 === 0;
  const wait = isForTomorrow ? 24 * 60 : 45;
  const dueAt = inMinutes(wait);
  // The 3 taken off is the discount of 4 less the additional fee of 1. Order 1 has two pizzas: 112
  // for the items and 8 for delivery make 120, so 117 is due.
  const total = { subTotal, deliveryFee, additionalFees: 1, benefits: 4, orderAmount: subTotal + deliveryFee - 3 };
  return {
    id,
    displayId: String(1000 + number),
    orderStatus: 'PLACED',
    orderType: isDelivery ? 'DELIVERY' : 'TAKEOUT',
    orderTiming: isForTomorrow ? 'SCHEDULED' : 'IMMEDIATE',
    createdAt: new Date().toISOString(),
    customer: {
      name: NAMES[number % NAMES.length]!,
      phone: { number: `1198${String(number % 40).padStart(7, '0')}` },
      documentNumber: '123.456.789-00',
    },
    ...(isDelivery && {
      delivery: {
        deliveryDateTime: dueAt,
        pickupCode: String(5000 + number),
        observations: number % 4 ? '' : 'Interfone quebrado',
        deliveryAddress: {
          streetName: 'Rua das Flores',
          streetNumber: String(number),
          neighborhood: 'Centro',
          city: 'São Paulo',
          formattedAddress: `Rua das Flores, ${number}`,
        },
      },
    }),
    ...(!isDelivery && { takeout: { mode: 'DEFAULT', takeoutDateTime: dueAt }, pickupCode: String(5000 + number) }),
    ...(isForTomorrow && { schedule: { deliveryDateTimeStart: dueAt, deliveryDateTimeEnd: inMinutes(wait + 30) } }),
    total,
    benefits: [{ value: 4, sponsorshipValues: [{ name: 'IFOOD', value: 4 }] }],
    payments: payments(number, total.orderAmount),
    notes: number % 4 ? '' : 'Sem contato',
    items: [
      {
        id: `${id}-1`,
        externalCode: '',
        name: 'Pizza',
        unitPrice: 45,
        quantity: pizzas,
        price: pizzas * 45,
        optionsPrice: pizzas * 5,
        totalPrice: pizzas * 50,
        observations: 'Sem cebola',
        options: [
          {
            name: 'Borda recheada',
            quantity: 1,
            unitPrice: 3,
            addition: 0,
            price: 3,
            customizations: [{ name: 'Catupiry', quantity: 2, unitPrice: 1, addition: 0, price: 2 }],
          },
        ],
      },
      {
        id: `${id}-2`,
        externalCode: '',
        name: 'Guaraná 2L',
        unitPrice: 12,
        quantity: 1,
        price: 12,
        optionsPrice: 0,
        totalPrice: 12,
        observations: '',
        options: [],
      },
    ],
  };
}
