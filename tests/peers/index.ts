import { startCentralServer } from './central-server';

/** The hub finds them with the variables printed below, whenever it starts. */
const central = await startCentralServer({
  port: 4010,
  accounts: [{ name: 'Dona Benta', email: 'benta@exemplo.com', password: 'segredo', slug: 'cantina-da-benta' }],
});

console.log(`ZARNFOOD_CENTRAL_URL=${central.url}   conta: benta@exemplo.com, senha: segredo`);
