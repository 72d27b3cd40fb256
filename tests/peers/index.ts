import { startCentralServer } from './central-server';
import { startIfood } from './ifood';
import { startNinefood } from './ninefood';
import { startWhatsApp } from './whatsapp';

// Starts all stand-ins on fixed ports and prints the variables that make a hub use them.
const ifood = await startIfood({ port: 4020 });
ifood.catalog.fillWithSample();
const ninefood = await startNinefood({ port: 4030 });
ninefood.catalog.fillWithSample();
const central = await startCentralServer({
  port: 4010,
  accounts: [{ name: 'Dona Benta', email: 'benta@exemplo.com', password: 'segredo', slug: 'cantina-da-benta' }],
  ifood,
  ninefood,
});

const whatsapp = await startWhatsApp({ port: 4040 });

console.log(`ZARNFOOD_CENTRAL_URL=${central.url}   conta: benta@exemplo.com, senha: segredo`);
console.log(`ZARNFOOD_IFOOD_URL=${ifood.url}   Enter: um pedido novo`);
console.log(`ZARNFOOD_WHATSAPP_URL=${whatsapp.url}   a mesma página: escreva como cliente`);
console.log(`ZARNFOOD_99FOOD_URL=${ninefood.url}   9 e Enter: um pedido novo`);
console.log('C e Enter: um pedido novo no cardápio digital, depois que ele chegou lá');
// The order of the checks matters: anything that starts with neither C nor 9 becomes an iFood
// order, even an empty line.
process.stdin.on('data', (line) => {
  if (/^c/i.test(String(line))) return console.log(`Pedido ${central.webMenu.placeOrder().id}`);
  if (String(line).startsWith('9')) console.log(`Pedido do 99Food ${ninefood.orders.placeOrder().id}`);
  else console.log(`Pedido do iFood ${ifood.orders.placeOrder().id}`);
});
