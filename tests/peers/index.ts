import { startCentralServer } from './central-server';
import { startIfood } from './ifood';

/** The hub finds them with the variables printed below, whenever it starts. */
const ifood = await startIfood({ port: 4020 });
ifood.catalog.fillWithSample();
const central = await startCentralServer({
  port: 4010,
  accounts: [{ name: 'Dona Benta', email: 'benta@exemplo.com', password: 'segredo', slug: 'cantina-da-benta' }],
  ifood,
});

console.log(`ZARNFOOD_CENTRAL_URL=${central.url}   conta: benta@exemplo.com, senha: segredo`);
console.log(`ZARNFOOD_IFOOD_URL=${ifood.url}   Enter: um pedido novo`);
process.stdin.on('data', () => console.log(`Pedido do iFood ${ifood.orders.placeOrder().id}`));
