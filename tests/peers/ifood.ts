import { randomUUID } from 'node:crypto';

import { IfoodCatalog } from './ifood-catalog';
import { IfoodOrders } from './ifood-orders';
import { IfoodPairing } from './ifood-pairing';
import { answerByRoute, type Route, startStandIn } from './stand-in';

/**
 * Starts a server that stands in for iFood. Tests use these parts of it:
 *
 * - `pairing`: `authorise(userCode)` does what the owner does in iFood's portal, and returns the code that the portal
 *   shows. `grant()` returns tokens at once. Tokens expire, a refresh token works only once, and `revoke()` ends them
 *   all. Pass the stand-in to `startCentralServer({ ifood })`, which relays the hub's requests for tokens.
 * - `orders`: `placeOrder()`, `sendEvent()`, `openDispute()` and `settleDispute()` do what customers and iFood do.
 *   `orders.get(id).actions` lists the restaurant's requests for an order, and `orders.disputes.get(id).answers` its
 *   answers to a dispute. `setTrouble({ heldBack: 0.2, doubled: 0.1 })` makes events and requests go wrong at random,
 *   but in the same way in each run.
 * - `catalog`: `categories` is the menu on sale, which a test can read and change. `fillWithSample()` fills it.
 * - `behave('/order/v1.0/orders/*', 'hang', 1)` and `requests` work as in every stand-in.
 */
export async function startIfood({ port = 0, stores = 1 } = {}) {
  let url = '';
  const merchants = Array.from({ length: stores }, (_, index) => ({
    id: randomUUID(),
    name: `Cantina da Benta ${index + 1}`,
    address: { street: `Rua das Flores, ${index + 1}` },
  }));
  const pairing = new IfoodPairing(
    merchants.map(({ id }) => id),
    () => `${url}/portal`,
  );
  const orders = new IfoodOrders(merchants[0]!.id, () => url);
  const catalog = new IfoodCatalog(() => url);

  const portal: Route = ({ path }) => {
    const code = pairing.authorise(new URLSearchParams(path.split('?')[1]).get('c') ?? '');
    return { status: 200, body: `<h1>${code ? `Código de autorização: ${code}` : 'Código desconhecido'}</h1>` };
  };
  const answerAnybody = answerByRoute({ 'GET /portal': portal, ...catalog.openRoutes });
  const answerHub = answerByRoute({
    'GET /merchant/v1.0/merchants': () => ({ status: 200, body: merchants }),
    ...orders.routes,
    ...catalog.routes,
  });

  const server = await startStandIn((request) => {
    if (!/^\/(order|merchant|catalog)\//.test(request.path)) return answerAnybody(request);
    if (!pairing.accepts(request.headers.authorization)) return { status: 401, body: { message: 'Token inválido' } };
    return answerHub(request);
  }, port);
  url = server.url;
  return { ...server, merchants, pairing, orders, catalog };
}
