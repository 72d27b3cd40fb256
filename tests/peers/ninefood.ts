import { formField, NinefoodCatalog } from './ninefood-catalog';
import { NinefoodOrders } from './ninefood-orders';
import { NinefoodPairing } from './ninefood-pairing';
import { answerByRoute, type RecordedRequest, type Route, startStandIn } from './stand-in';

/**
 * Starts a stand-in for 99Food on this computer. Tests use these parts of it:
 *
 * - `pairing`: `authorise()` allows the access, as the owner does on 99Food's page, whose address `99food:getBindUrl`
 *   returns. Pass the stand-in to `startCentralServer({ ninefood })`, because the hub gets its tokens and events there.
 * - `orders`: `placeOrder()` and `askFor('cancel' | 'refund', id)` do what customers do, and `sendEvent()` sends any
 *   event. `orders.get(id)` has the `actions` that the restaurant reported, and its `answers` to the customer.
 *   `setTrouble({ heldBack: 0.2, doubled: 0.1 })` makes events and requests fail at random, the same way in each run.
 * - `shop`: whether the store is open, and who confirms its orders.
 * - `catalog`: `menu` is the menu that customers see, and `fillWithSample()` fills it. With `takesTime`, an uploaded
 *   menu is only shown or refused after `processUpload()`, which also sends the event about it.
 * - `behave('/v1/order/*', 'hang', 1)` and `requests` exist in every stand-in.
 */
export async function startNinefood({ port = 0, stores = 1 } = {}) {
  let url = '';
  const pairing = new NinefoodPairing(stores, () => `${url}/autorizar`);
  const orders = new NinefoodOrders();
  const catalog = new NinefoodCatalog(() => url);
  const shop = { isOpen: true, confirmMethod: 2 };

  const page: Route = () => {
    pairing.authorise();
    return { status: 200, body: '<h1>Loja autorizada</h1>' };
  };
  const done = { status: 200, body: { errno: 0, errmsg: 'ok' } };
  const answerAnybody = answerByRoute({ 'GET /autorizar': page, ...catalog.openRoutes });
  const answerHub = answerByRoute({
    'GET /v1/shop/shop/detail': () => ({
      status: 200,
      body: {
        errno: 0,
        errmsg: 'ok',
        data: {
          shop_id: BigInt(pairing.shops[0]!.shopId),
          app_shop_id: pairing.shops[0]!.appShopId,
          name: pairing.shops[0]!.name,
          addr: 'Rua das Flores, 1',
          biz_status: shop.isOpen ? 1 : 2,
          sub_biz_status: 0,
          promise_produce_time: 20,
        },
      },
    }),
    'POST /v1/shop/shop/setStatus': ({ body }) => {
      shop.isOpen = body.biz_status === 1;
      return done;
    },
    'POST /v1/shop/shop/setconfirmmethod': ({ body }) => {
      shop.confirmMethod = Number(body.order_confirm_method);
      return done;
    },
    ...orders.routes,
    ...catalog.routes,
  });

  const server = await startStandIn((request) => {
    if (!/^\/v\d\//.test(request.path)) return answerAnybody(request);
    const { app_shop_id: merchantId } = request.body;
    if (merchantId !== undefined && merchantId !== pairing.merchantOf(tokenOf(request))) {
      return { status: 200, body: { errno: 10001, errmsg: 'Loja desconhecida' } };
    }
    if (pairing.accepts(tokenOf(request))) return answerHub(request);
    return { status: 200, body: { errno: 10102, errmsg: 'auth_token inválido' } };
  }, port);
  url = server.url;
  const processUpload = () => orders.sendStoreEvent('uploadMenuTaskStatus', catalog.processUpload());
  return { ...server, pairing, orders, catalog, shop, processUpload };
}

/** The request's token. Answers to disputes need it in a header. Otherwise, the JSON, the address or a form may have it. */
const tokenOf = ({ path, headers, body, text }: RecordedRequest): unknown =>
  path.includes('/order/apply/')
    ? headers.auth_token
    : (headers.auth_token ??
      body.auth_token ??
      new URLSearchParams(path.split('?')[1]).get('auth_token') ??
      formField(text, 'auth_token'));
