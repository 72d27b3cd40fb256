/*
 * Drives the setup wizard and the sign-in page in a browser, against a test server that plays the
 * cloud and the address services. `beforeEach` gives a test its own server and an empty data
 * folder, so the program begins as on a new computer. `start` runs the hub on that folder and
 * returns an open page; a second call in the same test restarts the program with the data it has
 * stored so far. The tests then go through the wizard's steps in order, because a step opens only
 * once the one before is confirmed. They cause cloud failures with `central.behave` or by changing
 * the account object that the server holds.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { ChannelName, Channels } from '@shared/channels';
import { startCentralServer } from '@tests/peers/central-server';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage, startHub } from '@tests/support/hub';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';

const QR_CODE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

let central: Awaited<ReturnType<typeof startCentralServer>>;
let dataFolder: string;
/**
 * Undefined until the first `start`, hence the `?.` at both calls of `stop`. It isn't reset
 * between tests, so `stop` may be called again on a hub that has already stopped.
 */
let hub: Hub | undefined;

beforeEach(async () => {
  // The wizard test expects this restaurant name and phone number to arrive in the form, and the
  // category "Massas" is what the last test looks for after choosing the cloud's menu.
  central = await startCentralServer({
    accounts: [
      {
        name: 'Dona Benta',
        email: 'benta@exemplo.com',
        password: 'segredo',
        menu: {
          digitalMenuConfig: { restaurantName: 'Cantina da Benta', whatsappNumber: '11987654321' },
          digitalMenuCategories: [{ name: 'Massas', products: [{ name: 'Nhoque', price: 42 }] }],
        },
      },
    ],
  });
  // A new folder for each test means no account exists yet, which is what makes the wizard open
  // instead of the sign-in page.
  dataFolder = mkdtempSync(join(tmpdir(), 'zarnfood-first-run-'));
});

afterEach(async () => {
  // The hub stops first, because it uses both the server and the folder. `force` keeps the removal
  // from failing if the folder is already gone.
  await hub?.stop();
  await central.close();
  rmSync(dataFolder, { recursive: true, force: true });
});

/** Starts or restarts the program, and opens its window. */
async function start(): Promise<Page> {
  // The old hub has to end before a new one opens the same data folder.
  await hub?.stop();
  // The three addresses lead to the same test server, so one `central.behave` call can change the
  // answer of the cloud or of an address service, by its path.
  const env = {
    ZARNFOOD_CENTRAL_URL: central.url,
    ZARNFOOD_VIACEP_URL: central.url,
    ZARNFOOD_BRASILAPI_URL: central.url,
  };
  hub = await startHub({ dataFolder, env });
  return openPage(hub.url);
}

const press = (page: Page, button: string) => actionsOn(() => page).press(button);
const see = (page: Page, text: string) => actionsOn(() => page).see(text);
const fill = (page: Page, field: string, text: string) => actionsOn(() => page).fill(field, text);
/**
 * Reads the live `value` of the input, which includes what the page filled in by itself, and not
 * the HTML attribute.
 */
const read = (page: Page, field: string) =>
  page.$eval(`::-p-aria([name="${field}"][role="textbox"])`, (input) => (input as HTMLInputElement).value);

/**
 * Waiting for the heading comes first, so that the accessibility check examines the new step and
 * not the one that is just closing. Tests that use this helper check each step they arrive at.
 */
async function arriveAt(page: Page, heading: string): Promise<void> {
  await page.locator(`::-p-aria([name="${heading}"][role="heading"])`).wait();
  expect(await findBarriers(page)).toEqual([]);
}

/**
 * Fakes the response to all requests on one channel. The WhatsApp step needs this, because in a test, no phone can scan
 * the QR code.
 */
async function pretend<C extends ChannelName>(page: Page, channel: C, answer: ReturnType<Channels[C]>): Promise<void> {
  // The function runs in the browser and can't see this file's variables, so the channel and the
  // answer are passed as arguments and must survive serialization.
  await page.evaluate(
    (pretended, reply) => {
      const bridge = window.desktop!;
      // Keeps the current `invoke`, which may itself come from an earlier `pretend`. Calls
      // therefore add up: after faking the QR code and then the session status, both channels give
      // fake answers. A reload removes them.
      const { invoke } = bridge;
      bridge.invoke = ((asked: ChannelName, ...args: []) =>
        asked === pretended ? Promise.resolve(reply) : invoke(asked, ...args)) as typeof invoke;
    },
    channel,
    answer,
  );
}

/**
 * Expects the account step to be filled in already, and stops before the PIN is confirmed, because
 * the name of the last button differs between signing in and creating an account.
 */
async function choosePin(page: Page): Promise<void> {
  await press(page, 'Avançar para o PIN');
  await arriveAt(page, 'Cadastre seu PIN de Acesso Local');
  // The PIN is typed with dashes and confirmed without them. The wizard can only go on if both
  // entries count as 123456.
  await fill(page, 'PIN Local (6 números)', '12-34-56');
  await fill(page, 'Confirme o PIN', '123456');
}

async function signIn(page: Page, email: string, { keep = true } = {}): Promise<void> {
  await arriveAt(page, 'Login de Acesso');
  await fill(page, 'E-mail de Usuário', email);
  await fill(page, 'Senha de Acesso / PIN', 'segredo');
  // The click toggles the box, so this relies on "Manter conectado" being on when the page opens.
  // With `keep` left at true, the box isn't touched.
  if (!keep) await page.locator('::-p-aria([name="Manter conectado"][role="checkbox"])').click();
  await press(page, 'Entrar no Sistema');
  // Returning only after the greeting lets callers restart or leave the page without interrupting
  // the sign-in.
  await see(page, 'Bem-vindo de volta');
}

/** True if a newly opened window begins with the sign-in page. */
async function asksForSignIn(page: Page): Promise<boolean> {
  // Before `main` exists, the address may still be the one that was opened, because the page's own
  // code chooses the route.
  await page.waitForSelector('main');
  return page.url().endsWith('#/login');
}

test(
  'signing in to an existing account in the setup wizard restores the restaurant’s details and menu from the cloud',
  { timeout: 90_000 },
  async () => {
    const page = await start();
    await arriveAt(page, 'Crie sua Conta Administrador (Nuvem)');
    await press(page, 'Já tenho conta, fazer login');
    await fill(page, 'E-mail da Conta', 'benta@exemplo.com');
    // The wrong password isn't noticed on this step: the server is asked only once the PIN is
    // confirmed, and the error then leads back here.
    await fill(page, 'Senha da Conta', 'errada');
    await choosePin(page);
    await press(page, 'Confirmar PIN e Entrar');
    await see(page, 'Senha incorreta no servidor');
    expect(await read(page, 'E-mail da Conta')).toBe('benta@exemplo.com');

    await fill(page, 'Senha da Conta', 'segredo');
    // The PIN isn't typed again after the failed attempt, so the wizard must have kept it, just as
    // it kept the e-mail address.
    await press(page, 'Avançar para o PIN');
    await press(page, 'Confirmar PIN e Entrar');

    await arriveAt(page, 'Dados do Estabelecimento');
    expect(await read(page, 'Nome do Restaurante')).toBe('Cantina da Benta');
    expect(await read(page, 'Telefone (WhatsApp)')).toBe('11987654321');
    const paulista = { logradouro: 'Avenida Paulista', bairro: 'Bela Vista', localidade: 'São Paulo', uf: 'SP' };
    // Has to be in place before the postal code is typed, because the typing starts the lookup.
    // The path has digits only: "01310-100" is asked for as 01310100.
    central.behave('/ws/01310100/json/', { status: 200, body: paulista });
    // Typed before the address is filled in automatically. The check of `addressNumber` at the end
    // shows that the lookup didn't erase it.
    await fill(page, 'Nº', '1578');
    await fill(page, 'CEP (Auto-preencher)', '01310-100');
    await see(page, 'Endereço preenchido!');
    await press(page, 'Salvar e Continuar');

    await arriveAt(page, 'Horário de Funcionamento');
    // The switch's name contains its state, so this click closes Monday. The other days stay open.
    await page.locator('::-p-aria([name="Segunda: aberto"][role="switch"])').click();
    await press(page, 'Confirmar Horários');

    await arriveAt(page, 'Conectar WhatsApp');
    await see(page, 'WhatsApp não conectado');
    // Nothing is pressed after this. The step has to ask for the QR code again by itself, and
    // likewise for the session status further down.
    await pretend(page, 'zarnzap:getQrCode', { success: true, qrcode: QR_CODE });
    await see(page, 'Aguardando Leitura');
    expect(await findBarriers(page)).toEqual([]);
    await pretend(page, 'zarnzap:getSessionStatus', { success: true, status: 'CONNECTED', unlinkedAt: null });
    await see(page, 'WhatsApp Conectado!');
    // The wizard goes to the next step by itself.
    await arriveAt(page, 'Cadastre seu Cardápio (Opcional)');
    await see(page, 'Cardápio Importado!');
    await press(page, 'Avançar');

    await arriveAt(page, 'Integração iFood (Homologação)');
    central.behave('/support/schedule', 'fail');
    await press(page, 'Solicitar Agendamento');
    await see(page, 'O agendamento do iFood não foi solicitado');
    central.behave('/support/schedule', 'ok');
    await press(page, 'Tentar de novo');
    await see(page, 'Solicitação de agendamento enviada!');
    // Looks at the newest request, which is the second attempt. The phone number was never typed
    // in this test; it came from the cloud account's menu settings.
    expect(central.requests.at(-1)!.body).toEqual({
      email: 'benta@exemplo.com',
      phone: '11987654321',
      subject: 'Homologação iFood',
    });

    await arriveAt(page, 'Tudo Pronto!');
    await press(page, 'Acessar meu novo PDV');
    await signIn(page, 'benta@exemplo.com');

    const restaurant = await page.evaluate(() => window.desktop!.invoke('restaurant:get'));
    expect(restaurant).toMatchObject({
      name: 'Cantina da Benta',
      phone: '11987654321',
      addressZip: '01310100',
      addressStreet: 'Avenida Paulista',
      addressNumber: '1578',
      serviceFeePercent: 10,
    });
    // The hours are stored as a JSON text with one entry per day. Monday keeps its hours and only
    // becomes inactive, so they aren't lost while the day is closed.
    const { seg, ter, dom } = JSON.parse(restaurant!.openingHours) as Record<string, object>;
    expect([seg, ter, dom]).toEqual([
      { open: '11:00', close: '22:00', active: false },
      { open: '11:00', close: '22:00', active: true },
      { open: '11:00', close: '22:00', active: true },
    ]);
  },
);

/** Creates Ana's account in the setup wizard while the cloud can't be reached. */
async function registerOffline(): Promise<Page> {
  // Called before `start`, so that even the first requests of the new program fail.
  central.behave('*', 'fail');
  const page = await start();
  await fill(page, 'Nome Completo', 'Ana');
  await fill(page, 'E-mail da Conta', 'ana@exemplo.com');
  await fill(page, 'Senha da Conta', 'segredo');
  await fill(page, 'Confirme a Senha', 'segredo');
  await choosePin(page);
  await press(page, 'Confirmar PIN e Criar Conta');
  await arriveAt(page, 'Dados do Estabelecimento');
  return page;
}

test('in the setup wizard, Enter confirms the account and the PIN, but not a half-typed address', async () => {
  const page = await start();
  // Presses Enter after each field. After the first three, the account form is incomplete and must
  // stay open, or the next `fill` wouldn't find its field.
  const type = async (field: string, text: string) => {
    await fill(page, field, text);
    await page.keyboard.press('Enter');
  };
  await type('Nome Completo', 'Ana');
  await type('E-mail da Conta', 'ana@exemplo.com');
  await type('Senha da Conta', 'segredo');
  await type('Confirme a Senha', 'segredo');
  await arriveAt(page, 'Cadastre seu PIN de Acesso Local');
  await type('PIN Local (6 números)', '123456');
  await type('Confirme o PIN', '123456');
  await arriveAt(page, 'Dados do Estabelecimento');
  await type('Nome do Restaurante', 'Cantina da Ana');
  // Filling one more field shows that Enter has left the address step open. The query after it
  // then makes sure that the incomplete address wasn't saved either.
  await fill(page, 'Nº', '1578');
  expect((await page.evaluate(() => window.desktop!.invoke('restaurant:get')))?.name).not.toBe('Cantina da Ana');
});

test('an owner can register and sign in while the cloud can’t be reached', async () => {
  const page = await registerOffline();
  await see(page, 'sua conta funciona só neste computador');
  // After a reload, the sign-in page opens instead of the wizard, because the account exists now. The owner can do the
  // remaining steps in the settings.
  await page.reload();
  await signIn(page, 'ana@exemplo.com');
  await expect.poll(() => page.url()).not.toMatch(/#\/login$/);
});

test('after a restart, a user is still signed in only if "Manter conectado" was on', async () => {
  let page = await registerOffline();
  await page.reload();
  await signIn(page, 'ana@exemplo.com');
  page = await start();
  expect(await asksForSignIn(page)).toBe(false);

  // The user is still signed in here, so the sign-in page has to be opened by its address to sign
  // in again with the box off.
  await page.evaluate(() => (location.hash = '#/login'));
  await signIn(page, 'ana@exemplo.com', { keep: false });
  page = await start();
  expect(await asksForSignIn(page)).toBe(true);
}, 90_000);

test('a menu that couldn’t be read from the cloud during setup can be loaded at the next sign-in', async () => {
  const [account] = central.accounts;
  const { menu } = account!;
  // The server reads this same object, so the change affects its next answer. The numeric name
  // makes the menu unreadable, while the account itself still works.
  account!.menu = { digitalMenuConfig: {}, digitalMenuCategories: [{ name: 7 }] };
  const page = await start();
  await press(page, 'Já tenho conta, fazer login');
  await fill(page, 'E-mail da Conta', 'benta@exemplo.com');
  await fill(page, 'Senha da Conta', 'segredo');
  await choosePin(page);
  await press(page, 'Confirmar PIN e Entrar');
  await arriveAt(page, 'Dados do Estabelecimento');
  await see(page, 'O cardápio guardado na nuvem não pôde ser lido');

  // Gives the restaurant a menu of its own, so that the next sign-in finds two different menus and
  // has to ask which one counts.
  await page.evaluate(() => window.desktop!.invoke('menu:createCategory', { name: 'Sopas' }));
  account!.menu = menu;
  await page.reload();
  // `signIn` can't be used here: it waits for the greeting, which appears only after the question
  // about the menus is answered.
  await fill(page, 'E-mail de Usuário', 'benta@exemplo.com');
  await fill(page, 'Senha de Acesso / PIN', 'segredo');
  await press(page, 'Entrar no Sistema');
  await see(page, 'Qual cardápio vale?');
  // Pressing Enter twice to sign in must not answer the question.
  await page.waitForFunction(() => document.activeElement?.role === 'dialog');
  expect(await findBarriers(page)).toEqual([]);
  await press(page, 'Usar o da nuvem');
  await see(page, 'Bem-vindo de volta');
  const categories = await page.evaluate(() => window.desktop!.invoke('menu:getCategories'));
  // "Sopas" is gone, so the cloud's menu has replaced the local one instead of being merged with
  // it.
  expect(categories.map(({ name }) => name)).toEqual(['Massas']);
});
