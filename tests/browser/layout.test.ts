/*
 * Tests what surrounds ZarnFood's pages: toasts, sidebar, header, shortcuts, dialogs and the way a
 * page loads or fails. One restaurant and one page serve most tests, and later ones count on data
 * that earlier ones have created. `stepBetween` wraps the page's bridge before the page's code
 * runs, so that `answer` can fake responses, `send` can fake events and `window.asked` records
 * requests. Channels without a fake response still reach the real back end, which `ask` also uses
 * directly. A reload clears the fakes and the record, but not the restaurant's data.
 */
import type { Channels, DesktopBridge, Events, Invoke } from '@shared/channels';
import type { NineFoodShopStatus, NineFoodStatus } from '@shared/channels/ninefood';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

/**
 * Ties each channel to its own response type, so a fake response of the wrong shape is a type
 * error.
 */
type Answers = { [C in keyof Channels]?: ReturnType<Channels[C]> };

declare global {
  interface Window {
    /** Fake responses by request channel. The page gets them instead of the back end's responses. */
    answers: Answers;
    /** The requests that the page has sent, each as its channel and its arguments in JSON. */
    asked: string[];
    /** Sends the page an event, as if it came from the back end. */
    hear: (event: string, payload: unknown) => void;
  }
}

let hub: Hub;
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  ({ hub, ask } = await openRestaurant());
  await ask('cash:open', { pin: '1234' });
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Pizzas' });
  await ask('menu:createProduct', { categoryId, name: 'Portuguesa', price: 40 });
  // These fifty orders exist before the page opens, so it shows no toasts for them, and the first
  // order of the tests gets number 51.
  await sell(50);
  // Opened empty at first, because `evaluateOnNewDocument` affects only documents that are loaded
  // after it.
  page = await openPage('about:blank');
  await page.setViewport({ width: 1440, height: 900 });
  await page.evaluateOnNewDocument(stepBetween);
  await page.goto(`${hub.url}#/customers`);
  await page.waitForSelector('aside');
}, 60_000);

/** Runs in the browser before the page's own code. It lets the test fake responses and events of the back end. */
function stepBetween(): void {
  document.addEventListener('readystatechange', () => {
    // At "interactive", the document has been parsed, but deferred and module scripts haven't run
    // yet. The bridge exists by then, and the page can't have taken the unwrapped `invoke` or
    // `on`.
    if (document.readyState !== 'interactive') return;
    const bridge = window.desktop!;
    const { invoke, on } = bridge;
    const callbacks: [string, (payload: unknown) => void][] = [];
    window.answers = {};
    window.asked = [];
    window.hear = (event, payload) =>
      callbacks.filter(([name]) => name === event).forEach(([, callback]) => callback(payload));
    bridge.invoke = ((channel: keyof Channels, ...args: never) => {
      // An entry reads like `menu:getCategories []`: the channel, a space and the arguments. Tests
      // can therefore search for a channel with `startsWith`.
      window.asked.push(`${channel} ${JSON.stringify(args)}`);
      // Checks for the key and not for a truthy value, so an empty or false response can be faked
      // too. A faked request is recorded but doesn't reach the back end.
      return channel in window.answers ? Promise.resolve(window.answers[channel]) : invoke(channel, ...args);
    }) as DesktopBridge['invoke'];
    bridge.on = (event, callback) => {
      // The callback is noted for `hear` and also registered with the real bridge, so the page
      // gets real and fake events side by side.
      callbacks.push([event, callback as (payload: unknown) => void]);
      return on(event, callback);
    };
  });
}

/**
 * Replaces the whole set of fake responses instead of adding to it. `answer({})` therefore returns
 * the page to the real back end.
 */
const answer = (answers: Answers) => page.evaluate((given) => void (window.answers = given), answers);
const send = <E extends keyof Events>(event: E, payload: Events[E]) =>
  page.evaluate((name, given) => window.hear(name, given), event, payload);

async function sell(orders: number): Promise<void> {
  const order = { source: 'whatsapp', orderType: 'pickup', subtotal: 40, total: 40 } as const;
  const items = [{ productId: null, productName: 'Portuguesa', unitPrice: 40, quantity: 1 }];
  // The orders are created in parallel, so that a large number arrives nearly at once.
  await Promise.all(Array.from({ length: orders }, () => ask('orders:create', { order, items, silent: true })));
}

const { element, open, pressWithControl, see } = actionsOn(() => page);
const isOn = (name: string) =>
  page.$eval(`[role=switch][aria-label="${name}"]`, (control) => control.getAttribute('aria-checked') === 'true');

test('a new order appears in a toast, in the sidebar’s count and among the unread notifications', async () => {
  await sell(1);
  await see('Novo Pedido #51');
  // The toast doesn't cover the button "Novo Cliente", so it can be clicked.
  await element('Novo Cliente').click();
  await see('Novo Pedido #51');
  await page.waitForSelector('[role=dialog]');
  await page.keyboard.press('Escape');

  await element('Expandir menu').click();
  // The sidebar counts the fifty earlier orders as well, whereas the bell counts only the one that
  // arrived while the page was open.
  await page.locator('aside a[href="#/orders"] ::-p-text(51)').wait();
  expect(await findBarriers(page)).toEqual([]);
  await page.keyboard.press('Escape');

  await element('Notificações (1 não lidas)').click();
  await see('Notificações Recentes');
  // With the list open, the button's name has lost its count, so looking at the notifications has
  // marked them as read.
  await element('Notificações').wait();
  expect(await findBarriers(page)).toEqual([]);
  await element('Limpar').click();
  await see('Nenhuma notificação');
  await page.keyboard.press('Escape');
});

/** The names of all buttons, links and fields that a toast covers at least partly. */
const coveredControls = () =>
  page.$eval('[data-sonner-toast]', (notice) => {
    const { left, right, top, bottom } = notice.getBoundingClientRect();
    return [...document.querySelectorAll('#root :is(button, a, input)')]
      .filter((control) => {
        const box = control.getBoundingClientRect();
        // Two boxes overlap only if they do so in both directions. The comparisons are strict, so
        // a button that ends at 300 px beside a toast that starts at 300 px isn't covered.
        return box.left < right && box.right > left && box.top < bottom && box.bottom > top;
      })
      .map((control) => control.ariaLabel ?? control.textContent);
  });

test('after staff have clicked a toast, typed text goes into the field that they click next', async () => {
  await element('Novo Cliente').click();
  await element('Nome').fill('Ana');
  await sell(1);
  // A click on a toast could move the focus out of the dialog or leave it held there. The phone
  // number is then typed on the keyboard, so it goes wherever the focus really is.
  await page.locator('[data-sonner-toast] [data-title]').click();
  await element('Telefone').click();
  await page.keyboard.type('11987654321');
  const typed = await page.$$eval('[role=dialog] input', (fields) => fields.slice(0, 2).map(({ value }) => value));
  expect(typed).toEqual(['Ana', '11987654321']);
  await page.keyboard.press('Escape');
});

test('if forty orders arrive at once, staff see only one toast', async () => {
  await sell(40);
  await see('Novos Pedidos');
  await element('Notificações (1 não lidas)').wait();
  // The forty orders share one toast and count as a single unread notification.
  expect(await page.$$('[data-sonner-toast]')).toHaveLength(1);
});

test('after an alert without a sound file, no audio player stays in memory, because a page can only have 1000', async () => {
  // Starts waiting before the event is sent, or a quick response could be missed.
  const lastFile = page.waitForResponse((response) => response.url().endsWith('/cancel_order.mp3'));
  const message = 'Pedido #91';
  await send('notification:new', { type: 'print_failed', message, sound: 'cancel_order', data: { orderId: 91 } });
  await lastFile;
  // `queryObjects` finds the objects in the browser's memory that have this prototype, even those
  // that were never added to the document.
  const prototype = await page.evaluateHandle(() => HTMLAudioElement.prototype);
  const countPlayers = async () => {
    const players = await page.queryObjects(prototype); // collects garbage first
    const count = await players.evaluate(({ length }) => length);
    await players.dispose(); // otherwise this list would keep the players in memory
    return count;
  };
  // Players may be released only some time after the failed load, so the count is repeated until
  // it reaches zero.
  await expect.poll(countPlayers, { timeout: 10_000 }).toBe(0);
});

test('toasts never cover a button', async () => {
  // Repeated three times to get a tall toast, which is more likely to reach a button than a short
  // one.
  const message = 'Pedido #92: a impressora da cozinha não respondeu depois de várias tentativas. '.repeat(3);
  for (const [width, path] of [
    [1366, '/orders'],
    [390, '/orders'],
    [1366, '/customers'],
  ] as const) {
    await page.setViewport({ width, height: 768 });
    await open(path);
    await page.locator(`::-p-xpath(//h1[.="${path === '/orders' ? 'Pedidos' : 'Clientes'}"])`).wait();
    // Checks the toast that is still there from before. It has to fit in with the new width and
    // page, too, not only the page it appeared on.
    expect(await coveredControls()).toEqual([]);
    await send('notification:new', { type: 'print_failed', message, sound: null, data: { orderId: 92 } });
    await see('Erro ao imprimir');
    expect(await coveredControls()).toEqual([]);
  }
  await page.setViewport({ width: 1440, height: 900 });
});

test('toasts never cover a button, even in browsers that don’t support CSS anchor positioning', async () => {
  await page.evaluate(async () => {
    const sheet = document.querySelector<HTMLLinkElement>('link[rel=stylesheet]')!;
    const rules = await (await fetch(sheet.href)).text();
    const style = document.createElement('style');
    // The browser ignores a declaration with an unknown function, so each rule that uses
    // `anchor()` drops out as it would in a browser without support for it.
    style.textContent = rules.replaceAll('anchor(', 'unknown(');
    sheet.replaceWith(style);
  });
  await page.setViewport({ width: 390, height: 768 });
  await send('notification:new', { type: 'print_failed', message: 'Pedido #93', sound: null, data: { orderId: 93 } });
  await see('Pedido #93');
  expect(await coveredControls()).toEqual([]);

  await page.setViewport({ width: 1024, height: 768 });
  // The kitchen display has no sidebar, and its header differs from the other pages, so toasts
  // need another place there.
  await open('/kitchen');
  await see('MONITOR DE COZINHA');
  await sell(1);
  await see('Novo pedido recebido!');
  expect(await coveredControls()).toEqual([]);
  await page.setViewport({ width: 1440, height: 900 });
  await open('/customers');
  // `open` changes only the part after "#" and keeps the document. The reload brings back the
  // original stylesheet.
  await page.reload();
});

test('Ctrl+B opens the orders page, but does nothing while a dialog is open', async () => {
  await element('Novo Cliente').click();
  await page.locator('[role=dialog] input').fill('Maria');
  // Neither shortcut may act here. If Ctrl+K had opened the search, the single Escape below would
  // close only that dialog, and the wait for no dialog would fail.
  await pressWithControl('b');
  await pressWithControl('k');
  await page.keyboard.press('Escape');
  await page.waitForSelector('[role=dialog]', { hidden: true });
  expect(await page.evaluate(() => location.hash)).toBe('#/customers');
  await pressWithControl('b');
  await page.waitForFunction(() => location.hash === '#/orders');
  await open('/customers');
});

test('keyboard shortcuts still work after staff have opened and closed a filter', async () => {
  await open('/orders');
  await element('FECHAR CAIXA').wait(); // its appearance moves the filter
  await element('Canal').click();
  await page.waitForSelector('[role=listbox]');
  await page.keyboard.press('Escape');
  await pressWithControl('k');
  // The search opens only if the closed filter no longer counts as an open dialog and has given
  // the keyboard back.
  await expect.poll(() => page.$('[role=dialog]')).not.toBeNull();
  await page.keyboard.press('Escape');
});

test('on a small laptop, the cart shows at least two dishes', async () => {
  const { id: categoryId } = (await ask('menu:getCategories'))[0]!;
  const dishes = ['Atum', 'Calabresa', 'Napolitana', 'Quatro Queijos'];
  for (const name of dishes) await ask('menu:createProduct', { categoryId, name, price: 40 });
  await page.setViewport({ width: 1093, height: 500 }); // 1366 × 768 pixels, scaled to 125 %
  await open('/pos');
  await element('Entrega').click();
  // Adds each dish by search and Enter, and waits for its row before the next search, so the
  // dishes enter the cart in the order of the list.
  for (const name of dishes) {
    await element('Buscar produto... (Ctrl+F)').fill(name);
    await page.keyboard.press('Enter');
    await page.waitForSelector(`[aria-label="Quantidade de ${name}"]`);
  }
  const visible = await page.$$eval('[aria-label^="Quantidade de"]', (fields) =>
    fields
      .filter((field) => {
        const { left, bottom } = field.getBoundingClientRect();
        // Tests a point 5 px inside the field's lower left corner. If the field is scrolled out of
        // view or something lies over it, another element or none is found there, and the dish
        // doesn't count as visible.
        return document.elementFromPoint(left + 5, bottom - 5) === field;
      })
      .map(({ ariaLabel }) => ariaLabel),
  );
  expect(visible.length).toBeGreaterThanOrEqual(2);
  expect(visible).toContain('Quantidade de Quatro Queijos'); // the last one added
  await page.setViewport({ width: 1440, height: 900 });
});

test('the arrow keys skip options that can’t be chosen any more, and go on to the next group of options', async () => {
  const { id: categoryId } = (await ask('menu:getCategories'))[0]!;
  // The first group has two rows' worth of sides but allows only two choices, so the last two
  // become unavailable as soon as two are ticked.
  const sides = [{ name: 'Arroz' }, { name: 'Feijão' }, { name: 'Farofa' }, { name: 'Salada' }];
  const extraGroups = [
    { name: 'Acompanhamentos', maxSelections: 2, items: sides },
    { name: 'Bebida', items: [{ name: 'Suco' }, { name: 'Água' }] },
  ];
  await ask('menu:createProduct', { categoryId, name: 'Marmita', price: 20, extraGroups });
  await open('/pos');
  await element('Buscar produto... (Ctrl+F)').fill('marmita');
  await page.waitForSelector('[data-tile] ::-p-text(Marmita)');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[role=dialog] input:focus');
  // Space picks "Arroz", the right arrow moves to "Feijão", and Space picks that, which reaches
  // the limit of two. The down arrow then skips "Farofa" and "Salada" and lands on "Água" in the
  // next group, where Space picks it.
  for (const key of ['Space', 'ArrowRight', 'Space', 'ArrowDown', 'Space'] as const) await page.keyboard.press(key);
  const chosen = await page.$$eval('[role=dialog] :checked', (boxes) =>
    boxes.map((box) => (box as HTMLInputElement).labels![0]!.innerText),
  );
  expect(chosen).toEqual(['Arroz', 'Feijão', 'Água']);
});

/** The "+" or "−" button of a dish in the cart. */
const stepButton = (label: 'Aumentar' | 'Diminuir', dish: string) =>
  page.waitForSelector(`li:has([aria-label="Quantidade de ${dish}"]) [aria-label="${label}"]`).then((found) => found!);

test('the Home key moves the caret in a dish’s quantity, and the plus button adds to the typed number', async () => {
  // Closes the dialog of the previous test without adding the "Marmita" to the cart.
  await page.keyboard.press('Escape');
  await element('Quantidade de Calabresa').click();
  // The quantity is 1. With the caret at the start, typing "2" gives 21, and the plus button makes
  // it 22. Had the button used the stored quantity instead of the typed one, the result would be
  // 2.
  await page.keyboard.press('Home');
  await page.keyboard.type('2');
  await (await stepButton('Aumentar', 'Calabresa')).click();
  await page.keyboard.press('Tab');
  expect(await page.$eval('[aria-label="Quantidade de Calabresa"]', (field) => (field as HTMLInputElement).value)).toBe(
    '22',
  );
});

test('a finger that scrolls the cart changes no quantity, and a double click on "−" removes only one dish', async () => {
  const quantities = () =>
    page.$$eval('[aria-label^="Quantidade de"]', (fields) => fields.map((field) => (field as HTMLInputElement).value));
  const before = await quantities();
  const minus = await stepButton('Diminuir', 'Napolitana');
  const { x, y } = await minus.clickablePoint();
  const finger = await page.touchscreen.touchStart(x, y);
  // The finger rests on the button before it moves.
  await page.evaluate(() => new Promise((resolve) => void setTimeout(resolve, 200)));
  // Moving 100 px upwards turns the touch into a scroll. Although it began on the minus button, it
  // must not count as a press.
  await finger.move(x, y - 100);
  await finger.end();
  expect(await quantities()).toEqual(before);
  // "Napolitana" has a quantity of 1, so the first click removes its row and the next one may
  // slide under the pointer. The second click must not reduce that dish.
  await minus.click({ count: 2 });
  expect(await quantities()).toHaveLength(before.length - 1);
});

test('when staff open another page, the data of the sidebar and the header aren’t loaded again', async () => {
  // The Swedish format writes a date as year, month and day with hyphens. It uses local time,
  // whereas `toISOString` would give another day near midnight.
  await ask('customers:create', { phone: '11980000119', name: 'Lívia', birthday: new Date().toLocaleDateString('sv') });
  await page.reload();
  await see('1 cliente(s) fazem aniversário hoje!');
  // Forgets the requests of the reload, so that only those caused by changing pages are left.
  await page.evaluate(() => void (window.asked = []));
  for (const [path, sight] of [
    ['/menu', 'Portuguesa'],
    ['/customers', 'Novo Cliente'],
    ['/menu', 'Portuguesa'],
  ] as const) {
    await open(path);
    await see(sight);
  }
  const asked = await page.evaluate(() => window.asked);
  // Shows that the record works and that the menu page did load its data. Without this, the empty
  // list below could also mean that nothing was recorded.
  expect(asked.some((request) => request.startsWith('menu:getCategories'))).toBe(true);
  expect(asked.filter((request) => /^(notifications:getConfig|ifood:status)|birthdayMonth/.test(request))).toEqual([]);
});

test('if a quick setting can’t be saved, its switch shows the stored value again', async () => {
  await element('Configuração Rápida').click();
  // Clicks the text beside the switch, which has to work as well as the switch itself.
  await page.locator('::-p-text(Aceita automaticamente)').click();
  await see('Configuração atualizada');
  expect((await ask('ai:getConfig')).global_auto_confirm).toBe(true);
  expect(await isOn('Auto-confirmar Pedidos')).toBe(true);

  // Only the saving fails. The click turns the switch off at first, and the page has to turn it on
  // again, because the back end still holds true.
  await answer({ 'ai:updateConfig': { success: false, error: 'Banco ocupado' } });
  await element('Auto-confirmar Pedidos').click();
  await see('Erro ao atualizar configuração');
  await page.waitForSelector('[aria-label="Auto-confirmar Pedidos"][aria-checked=true]');
  await page.keyboard.press('Escape');
});

test('the search dialog (Ctrl+K) finds and opens a product by keyboard alone', async () => {
  // Ctrl+K does nothing while a dialog is open, so the one from the previous test must be gone
  // first.
  await page.waitForSelector('[role=dialog]', { hidden: true });
  await pressWithControl('k');
  await see('Ponto de Venda');
  expect(await findBarriers(page)).toEqual([]);
  await page.keyboard.press('ArrowUp');
  // Waits for the highlight after each input, because Enter opens the highlighted entry, and
  // pressing it too early would open another one.
  await page.waitForSelector('[role=option][data-highlighted] ::-p-text(Configurações)');
  await page.keyboard.type('portug');
  await page.waitForSelector('[role=option][data-highlighted] ::-p-text(Portuguesa)');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => location.hash.startsWith('#/menu'));
});

test('staff can open iFood’s settings from iFood’s status in the header', async () => {
  await page.locator('header ::-p-text(iFood OFF)').click();
  await element('Ir para Configurações').click();
  await expect.poll(() => new URL(page.url()).hash, { timeout: 10_000 }).toBe('#/settings?tab=iFood');
});

test('the header shows whether WhatsApp and the web menu are connected', async () => {
  // In this restaurant, neither WhatsApp nor the web menu is connected.
  await page.waitForSelector('header ::-p-text(Bot Inativo)');
  await page.waitForSelector('header ::-p-text(Cardápio OFF)');
  for (const connected of [true, false]) {
    await answer({ 'digitalMenu:getStatus': { active: true, hasAccount: true, connected } });
    // The kitchen display has neither sidebar nor this header. Going there and back builds the
    // header anew, so it asks for its status again and gets the new fake response.
    await open('/kitchen');
    await page.waitForSelector('aside', { hidden: true });
    await open('/settings');
    await page.waitForSelector(`header ::-p-text(Cardápio ${connected ? 'ON' : 'OFF'})`);
    // The opposite label must be absent, since both could appear together if the header were drawn
    // twice.
    expect(await page.$$(`header ::-p-text(Cardápio ${connected ? 'OFF' : 'ON'})`)).toEqual([]);
  }
});

test('pressing Enter twice on the web menu’s status in the header doesn’t pause the web menu', async () => {
  // The fake status of the previous test is still in place: active, but not connected.
  await page.focus('header ::-p-text(Cardápio OFF)');
  await page.keyboard.press('Enter');
  await see('não está respondendo');
  // The first Enter has opened the status dialog. The second reaches whatever has the focus there,
  // which must not be the button that pauses the menu.
  await page.keyboard.press('Enter');
  expect(await page.evaluate(() => window.asked.filter((request) => request.startsWith('digitalMenu:set')))).toEqual(
    [],
  );
  await page.keyboard.press('Escape');
});

test('staff can pause the web menu from the header while the web menu isn’t connected', async () => {
  await page.locator('header ::-p-text(Cardápio OFF)').click();
  await see('não está respondendo');
  // Removes the fake status before the press, or the header would go on showing the old state
  // after the menu is paused.
  await answer({});
  await element('Desconectar / Pausar Cardápio').click();
  await page.locator('header ::-p-text(Cardápio Pausado)').wait();
  expect(await ask('digitalMenu:getStatus')).toMatchObject({ active: false });
});

/**
 * The casts allow incomplete objects, with just the connection and the opening state that these
 * tests depend on.
 */
const ninefoodAnswers = (isOpen: boolean) => ({
  '99food:status': { connected: true, settings: {} } as NineFoodStatus,
  '99food:getMerchantStatus': { success: true, status: { isOpen } as NineFoodShopStatus } as const,
});

test('when 99Food opens the store by itself, the header shows this after five minutes', async () => {
  await answer(ninefoodAnswers(false));
  await page.evaluate(() => {
    window.asked = [];
    const repeat = window.setInterval.bind(window);
    // Shortens only the interval of five minutes: 300,000 ms become 500 ms, and others keep their
    // length. This must happen before the header is built again, because it sets its timer then.
    window.setInterval = ((run: () => void, ms: number) =>
      repeat(run, ms === 5 * 60_000 ? 500 : ms)) as typeof window.setInterval;
  });
  await open('/kitchen');
  await page.waitForSelector('aside', { hidden: true });
  await open('/customers');
  // Waits until the header has asked, so that "OFF" is the answer to a request and not just the
  // label before one.
  await page.waitForFunction(() => window.asked.some((request) => request.startsWith('99food:getMerchantStatus')));
  await page.locator('header ::-p-text(99Food OFF)').wait();
  // The page isn't told about this change. Only the repeated request can turn the label to "ON".
  await answer(ninefoodAnswers(true));
  await expect.poll(() => page.$('header ::-p-text(99Food ON)'), { timeout: 10_000 }).not.toBeNull();
});

test('pressing Enter twice on "Baixar Catálogo" doesn’t import the marketplace’s menu', async () => {
  await open('/settings?tab=99Food');
  await element('Baixar Catálogo').wait();
  await page.focus('::-p-aria([name="Baixar Catálogo"])');
  await page.keyboard.press('Enter');
  await see('Baixar Catálogo do 99Food');
  // The second Enter counts only once the focus is inside the dialog. Pressed earlier, it would
  // reach the button behind it and prove nothing.
  await page.waitForFunction(() => document.activeElement?.closest('[role=dialog]'));
  await page.keyboard.press('Enter');
  await see('Baixar Catálogo do 99Food');
  expect(await page.evaluate(() => window.asked.filter((request) => request.includes('downloadCatalog')))).toEqual([]);
  // Removes the fake responses and also the shortened interval, which would otherwise stay until
  // the end.
  await page.reload();
  await page.waitForSelector('aside');
});

test('staff see the progress while the menu is sent to a marketplace, and the error if this fails', async () => {
  await send('99food:syncProgress', { inProgress: true, current: 3, total: 7 });
  // 3 of 7 is 42.86 %, shown as a rounded 43 %.
  await see('43%');
  // The event carries no error text, so the dialog has to fall back on its general message.
  await send('ifood:syncProgress', { inProgress: false, success: false });
  await element('Visualizar Erro').click();
  await see('Erro interno desconhecido');
  expect(await findBarriers(page)).toEqual([]);
  // Faked, so that the test's report stays in the browser.
  await answer({ 'system:reportError': { success: true } });
  await element('Reportar Erro').click();
  await see('Relatório enviado ao suporte.');
  await element('Fechar').click();
});

test('if a page crashes, one error report is sent, and it says which part of the page failed', async () => {
  // A category that is null makes the menu page fail while it is drawn, which brings up the error
  // screen.
  await answer({ 'menu:getCategories': [null as never], 'system:reportError': { success: true } });
  await open('/menu');
  await see('Instabilidade Detectada');
  // Counts only reports in which `componentStack` holds a text, as that says where in the page the
  // failure happened.
  const reported = () =>
    page.evaluate(() => window.asked.filter((request) => /^system:reportError.*"componentStack":"/s.test(request)));
  expect(await reported()).toHaveLength(1);
  // The broken category has to go before the retry, or the page would crash again and send another
  // report.
  await answer({});
  await element('Tentar Novamente').click();
  await see('Portuguesa');
});

test('pressing "Atender" on a guest’s call for a waiter opens the guest’s table', async () => {
  await ask('tables:generate', 3);
  // Table 2 is removed and created again after table 4, so the numbers no longer follow the order
  // of creation. A call that opened a table by its position instead of its number would show the
  // wrong one.
  await ask('tables:delete', 2);
  await ask('tables:create', { number: 4 });
  await ask('tables:create', { number: 2 });
  await send('table:call', { id: 1, tableNumber: 4, type: 'WAITER', reason: 'Talheres' });
  // This button belongs to the toast of the new call. The second call below is answered from the
  // list of active calls instead.
  await element('Atender Mesa').click();
  await see('Nenhum item consumido');
  await see('Mesa 4');
  await page.keyboard.press('Escape');

  await send('table:call', { id: 2, tableNumber: 2, type: 'BILL', paymentMethod: 'Pix' });
  await see('1 Chamado(s) de Mesa Ativo(s)');
  await element('Atender').click();
  await see('Mesa 2');
  expect(await findBarriers(page)).toEqual([]);
  await page.keyboard.press('Escape');
});

test('a guest’s unanswered call for a waiter disappears from the screen when the table’s bill is paid', async () => {
  // `send` bypasses the back end, so this call exists only in the page. It can disappear only if
  // the page itself reacts to the payment.
  await send('table:call', { id: 3, tableNumber: 4, type: 'BILL' });
  await see('1 Chamado(s) de Mesa Ativo(s)');
  const items = [{ productId: null, productName: 'Suco', unitPrice: 8, quantity: 1 }];
  await ask('tables:addOrder', { tableNumber: 4, items });
  await ask('tables:closeBill', { tableNumber: 4, paymentMethod: 'pix' });
  await expect.poll(() => page.$('#table-calls'), { timeout: 10_000 }).toBeNull();
});

test('every page of ZarnFood asks for a PIN first when staff open it in a browser on another device', async () => {
  // A separate page without `stepBetween`, so nothing here is faked or recorded.
  const browser = await openPage('about:blank');
  await browser.setRequestInterception(true);
  // Block bridge.js, which connects the program's own windows to the back end. Browsers on the network don't have it.
  browser.on('request', (request) => void (request.url().endsWith('bridge.js') ? request.abort() : request.continue()));
  for (const route of ['#/login', '#/settings?tab=Mesas', '#/kitchen']) {
    // The routes differ only after the "#". Without the empty page in between, the browser would
    // keep the document and not load the program afresh.
    await browser.goto('about:blank');
    await browser.goto(hub.url + route);
    await expect.poll(() => browser.url(), { timeout: 10_000 }).toMatch(/#\/pdvremoto\/login$/);
  }
});

test('an open window reloads itself if a program update has removed a file that the window needs', async () => {
  const browser = await openPage(`${hub.url}#/customers`);
  await browser.waitForSelector('aside');
  await browser.setRequestInterception(true);
  let isOld = true;
  browser.on('request', (request) => {
    // Stays true until the window loads a document again, and then false for good. Changing the
    // part after "#" doesn't count, because it causes no navigation request.
    isOld &&= !request.isNavigationRequest();
    const isPage = request.url().includes('/assets/Reports-');
    if (isOld && isPage) return void request.respond({ status: 404 });
    // While the window is old, what it fetches is answered with a document that names another
    // script, as a hub would after an update.
    if (isOld && request.resourceType() === 'fetch') return void request.respond({ body: '<script src="new.js">' });
    void request.continue();
  });
  await browser.evaluate(() => void (location.hash = '/reports'));
  await browser.locator('::-p-text(Relatórios & Inteligência)').wait();
  // The reports page could only open after the flag had changed, so the window reloaded by itself;
  // the test never asks it to.
  expect(isOld).toBe(false);
});

test('the administrator can change their name in the profile', async () => {
  await element('Perfil de Ana admin').click();
  await page.locator('input[autocomplete=name]').fill('Ana Lima');
  expect(await findBarriers(page)).toEqual([]);
  await element('Salvar Alterações').click();
  await see('Dados atualizados com sucesso!');
  await page.keyboard.press('Escape');
  // The button's name contains the user's name and role, so the header must take over the change
  // without a reload.
  await element('Perfil de Ana Lima admin').wait();
});

test('a cashier can’t edit their profile, but can sign out from it', async () => {
  await answer({ 'auth:validateToken': { valid: true, user: { id: 1, name: 'Rui', email: '', role: 'cashier' } } });
  // Leaving for the kitchen display and coming back makes the page check the user again, and it
  // then gets the faked cashier.
  await open('/kitchen');
  await page.waitForSelector('aside', { hidden: true });
  await open('/customers');
  await element('Perfil de Rui cashier').click();
  await element('Desconectar / Sair').wait();
  expect(await page.$('[role=dialog] input')).toBeNull();
  await element('Desconectar / Sair').click();
  await page.waitForFunction(() => location.hash === '#/login');
  // Asks the back end directly. Signing out has to remove the stored token, or the next start
  // would sign the user in again.
  expect(await ask('store:get', 'token')).toBeFalsy();
});
