/** A request from ZarnFood to the AI attendant's AI model. */
export interface AiQuestion {
  contextData: { menu: string; orderData: string; activeOrderLine: string; isOpen: string };
  history: { role: string; content: string }[];
  userMessage: string;
}

interface Line {
  productId: number;
  quantity: number;
  productName: string;
}

const fold = (text: string) =>
  text
    .normalize('NFD')
    .replace(/\p{Mn}/gu, '')
    .toLowerCase();

const ONLY_A_GREETING = /^\[.*acabou de receber a saudacao.*\]\n(oi|ola|boa noite|[ ,!])+$/;

/**
 * Answers customers in place of the AI model. It reacts to these words:
 * - "2 Calabresa e 1 Guaraná lata" fills the cart
 * - "rua das Flores, 12" sets the address, "vou buscar" makes it a pickup, and "pix" sets the payment method
 * - "confirmo" places the order, and "cancelar" cancels it
 * - "atendente" hands the chat over to the staff
 * - just "Oi" gets no answer if the customer was greeted a moment before
 */
export function answerCustomer({ contextData, userMessage }: AiQuestion) {
  const said = fold(userMessage);
  const order = JSON.parse(contextData.orderData) as Record<string, unknown> & { items: Line[] };
  const wanted = dishesOf(contextData.menu).flatMap(({ id, name }): Line[] => {
    const [, count] = new RegExp(`(\\d+)\\s*x?\\s*${fold(name)}`).exec(said) ?? [];
    return count ? [{ productId: id, quantity: Number(count), productName: name }] : [];
  });
  const items = [...order.items.filter((line) => !wanted.some((each) => each.productId === line.productId)), ...wanted];

  const [, street, number] = /(rua [^,\n]+),\s*(\d+)/i.exec(userMessage) ?? [];
  const [payment] = /pix|dinheiro|cart[ãa]o de (d[ée]bito|cr[ée]dito)/i.exec(userMessage) ?? [];
  const orderData: Record<string, unknown> = {
    ...order,
    items,
    ...(street && { address: { street, number, neighborhood: 'Centro' }, orderType: 'delivery' }),
    ...(said.includes('buscar') && { orderType: 'pickup' }),
    ...(payment && { paymentMethod: payment }),
  };
  const reply = (message: string, action = 'NONE') => ({ message, action, orderData });

  if (said.includes('atendente')) return reply('Claro, vou chamar uma pessoa.', 'TRANSFER_TO_HUMAN');
  if (said.includes('cancelar')) return reply('Pedido cancelado, como você pediu.', 'CANCEL_ORDER');
  if (said.includes('confirmo')) return reply('Pedido anotado! Já vamos preparar. 😋', 'PLACE_ORDER');
  if (ONLY_A_GREETING.test(said)) return reply('');
  if (items.length === 0) return reply('Olá! O que você gostaria de pedir?');
  const dishes = items.map((line) => `${line.quantity} ${line.productName}`).join(', ');
  const isComplete = orderData.paymentMethod && (orderData.orderType === 'pickup' || orderData.address);
  const next = isComplete ? 'Escreva "confirmo" para fechar.' : 'Qual é o endereço, e como prefere pagar?';
  return reply(`Anotei ${dishes}. ${next}`);
}

const dishesOf = (menu: string) =>
  [...menu.matchAll(/^(.+?) R\$[\d.]+ #(\d+)/gm)].map(([, name, id]) => ({ name: name!, id: Number(id) }));
