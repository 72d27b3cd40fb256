/*
 * Answers the hub's requests to the central server from a table of routes and a list of accounts,
 * both in memory. Each request's bearer token is matched to an account, and the route for its path
 * gets the body, that account and the method. The AI, the web menu and the relays to iFood and
 * 99Food bring their own routes, while signing in, profiles, support and error reports are handled
 * here. The returned object exposes the accounts and the web menu, so that callers can read or
 * change them while the server runs.
 */
import { aiRoutes } from './ai';
import { type IfoodPairing, ifoodRelay } from './ifood-pairing';
import { ninefoodRelay } from './ninefood-pairing';
import { type Answer, startStandIn } from './stand-in';
import { WebMenu } from './web-menu';

export interface CentralAccount {
  userId: string;
  name: string;
  email: string;
  password: string;
  token: string;
  slug: string;
  /** The web menu as it was last uploaded. The answer to a registration includes it. */
  menu?: { digitalMenuConfig: object; digitalMenuCategories?: object[] };
  /** The copy of the restaurant's iFood session, for a new installation of ZarnFood. */
  ifoodSession?: Record<string, unknown>;
  /** 99Food's id of the restaurant's store. */
  ninefoodShop?: string;
  /**
   * The computer that fetches this restaurant's 99Food orders. The demo writes it directly into
   * the account, along with `keeper` in the iFood session.
   */
  ninefoodKeeper?: unknown;
}

/**
 * The account is undefined if the request's token belongs to nobody, so a route that needs a
 * signed-in user has to check it.
 */
type Route = (body: Record<string, unknown>, account: CentralAccount | undefined, method: string) => Answer;

const accept = (reply: object = {}): Answer => ({ status: 200, body: { success: true, ...reply } });
const refuse = (status: number, error: string): Answer => ({ status, body: { error } });

interface CentralServerOptions {
  port?: number;
  accounts?: Partial<CentralAccount>[];
  ifood?: { pairing: IfoodPairing };
  ninefood?: Parameters<typeof ninefoodRelay>[0];
}

/**
 * Starts a small central server on this computer, for tests and for trying ZarnFood by hand. It also serves one
 * restaurant's web menu, `webMenu`.
 */
export async function startCentralServer({
  port = 0,
  accounts: known = [],
  ifood,
  ninefood,
}: CentralServerOptions = {}) {
  const accounts: CentralAccount[] = [];
  let reports = 0;

  function openAccount(given: Partial<CentralAccount>): CentralAccount {
    const number = accounts.length + 1;
    const account = {
      userId: `conta-${number}`,
      name: 'Dona da Casa',
      email: `conta${number}@exemplo.com`,
      password: 'segredo',
      token: `cloud-token-${number}`,
      slug: `restaurante-${number}`,
      ...given,
    };
    accounts.push(account);
    return account;
  }
  known.forEach(openAccount);

  const findByEmail = (email: unknown) =>
    accounts.find((account) => account.email.toLowerCase() === String(email).toLowerCase());

  const webMenu = new WebMenu();
  // Later entries replace earlier ones with the same path. Without a marketplace its spread adds
  // nothing, and requests to its relay paths get a 404.
  const routes: Record<string, Route> = {
    ...aiRoutes,
    ...webMenu.routes,
    ...(ifood && ifoodRelay(ifood.pairing)),
    ...(ninefood && ninefoodRelay(ninefood)),
    '/auth/register-or-verify': ({ email, password, name, isRegister }) => {
      // `isRegister` has three cases: true creates an account and refuses a known address, false
      // signs in, and a missing value only verifies. The web menu is included in the first two.
      let account = findByEmail(email);
      if (account && isRegister === true) return refuse(409, 'E-mail já cadastrado');
      if (!account && isRegister !== true) return refuse(401, 'E-mail não cadastrado');
      // Reached without an account only when registering. The name is left out if none was sent,
      // so that the default stays.
      account ??= openAccount({
        email: String(email),
        password: String(password),
        ...(name ? { name: String(name) } : {}),
      });
      if (account.password !== password) return refuse(401, 'Senha incorreta no servidor');
      const { userId, token, slug, name: holder, email: address } = account;
      const user = { id: userId, name: holder, email: address };
      const menu = isRegister === undefined ? undefined : account.menu;
      return accept({ token, slug, userId, name: holder, email: address, user, ...menu });
    },
    '/api/profile/update': ({ name, email, oldPassword, newPassword }, account) => {
      if (!account) return refuse(401, 'Sessão expirada');
      // Keeping one's own address is allowed: the search then finds the same account, or nobody.
      // All checks come before the first change, so a refused request leaves the account as it
      // was.
      if (email && (findByEmail(email) ?? account) !== account) return refuse(400, 'E-mail já está em uso');
      if (newPassword && account.password !== oldPassword) return refuse(401, 'Senha atual incorreta');
      if (name) account.name = String(name);
      if (email) account.email = String(email);
      if (newPassword) account.password = String(newPassword);
      return accept({ user: { name: account.name, email: account.email } });
    },
    '/support/schedule': ({ phone }) => (phone ? accept() : refuse(400, 'Informe um telefone')),
    '/sync/update-slug': ({ restaurantName }, account) => {
      if (!account) return refuse(401, 'Sessão expirada');
      account.slug = slugify(String(restaurantName));
      return accept({ slug: account.slug });
    },
    '/api/errors/report': () => accept({ reportId: `relato-${++reports}` }),
  };

  const server = await startStandIn(({ method, path, headers, body }) => {
    // Without the header the token is undefined and no account matches, but routes open to
    // everyone still answer.
    const token = headers.authorization?.replace('Bearer ', '');
    const account = accounts.find((each) => each.token === token);
    return routes[path]?.(body, account, method) ?? refuse(404, 'Não encontrado');
  }, port);
  // `accounts` is the list the routes use, so a change made to an account from outside applies
  // from the next request.
  return { ...server, accounts, webMenu };
}

/**
 * NFD splits an accented letter into letter and mark, and the mark is dropped, so 'Pão & Cia'
 * becomes 'pao-cia'. A run of other characters becomes a single hyphen.
 */
const slugify = (name: string) =>
  name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-');
