import type { Invoke } from '@shared/channels';
import { dayOf } from '@shared/utils/dates';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

let page: Page;
let ask: Invoke;
let hub: Hub;

/** One closed cash session: it starts with R$ 100 and has three sales, one of them cancelled, and one expense. */
beforeAll(async () => {
  ({ hub, ask } = await openRestaurant());
  await ask('cash:open', { pin: '1234', initialFloat: 100 });
  await sell('Pizza', 1200, 'cash');
  await sell('Suco', 34.56, 'pix');
  const cancelled = await sell('Pizza', 80, 'cash');
  await ask('orders:cancel', { id: cancelled, reason: 'Cliente desistiu' });
  const { id: categoryId } = await ask('cash:categoryCreate', { name: 'Fornecedor' });
  await ask('cash:movementAdd', { pin: '1234', type: 'cashout', amount: 50, description: 'Gás', categoryId });
  await ask('cash:close', { pin: '1234', countedCash: 1240, countedCard: 0, countedPix: 34.56 });
  page = await openPage(`${hub.url}#/financial?tab=cash`);
}, 60_000);

async function sell(productName: string, price: number, paymentMethod: string): Promise<number> {
  const items = [{ productId: null, productName, unitPrice: price, quantity: 1 }];
  const order = { source: 'counter', orderType: 'pickup', subtotal: price, total: price } as const;
  const { orderId } = await ask('orders:create', { items, order });
  await ask('orders:pay', { id: orderId, paymentMethod });
  return orderId;
}

const { fill, openTab, press, see } = actionsOn(() => page);
/** Waits until the page shows all of these texts. A text may be spread over several elements and lines. */
async function seeLines(...texts: string[]): Promise<void> {
  const isShown = (wanted: string[]) => {
    const shown = document.body.innerText.replaceAll('\u00a0', ' ');
    return wanted.every((text) => shown.includes(text));
  };
  await page.waitForFunction(isShown, {}, texts);
}
const textOf = (selector: string) => page.$eval(selector, (element) => (element as HTMLElement).innerText);

test('a manager can confirm the sums of a closed cash session only with the right PIN', async () => {
  await see('Selecione uma Sessão');
  await page.locator('::-p-text(Operador: Ana)').click();
  await press('Conferir Caixa');
  await see('Falta de R$ 10,00 no total');
  expect(await findBarriers(page)).toEqual([]);

  await fill('Dinheiro confirmado', '1.250,00');
  await see('Caixa Exato');
  await fill('PIN do gerente', '9999');
  await press('Finalizar Conferência');
  await see('PIN inválido');
  await fill('PIN do gerente', '1234');
  await press('Finalizar Conferência');
  await see('Caixa Auditado');
  expect(await ask('cash:history')).toMatchObject([{ finalCash: 1250, finalPix: 34.56, finalDifference: 0 }]);
  expect(await findBarriers(page)).toEqual([]);
});

test('an expense entered on the finance page can be deleted, but entries from the register and from sales cannot', async () => {
  await openTab('Lançamentos & Repasses');
  await press('Novo Lançamento');
  await fill('Descrição', 'Aluguel');
  await fill('Valor (R$)', '1.000,00');
  await press('Salvar Lançamento');
  await see('R$ 1.000,00');
  expect(await findBarriers(page)).toEqual([]);
  const rows = await page.$$eval('tbody tr', (all) =>
    all.map((row) => [row.cells[1]!.innerText.trim(), row.querySelector('[aria-label="Excluir"]') !== null]),
  );
  expect(rows).toEqual([
    ['Aluguel', true],
    ['Gás', false],
    [expect.stringMatching(/^Venda PDV #\d+ \(Dinheiro\)$/), false],
    [expect.stringMatching(/^Venda PDV #\d+ \(Pix\)$/), false],
  ]);

  await openTab('DRE / Visão Geral');
  await seeLines('Lucro / Prejuízo\nR$ 184,56');
  expect(await findBarriers(page)).toEqual([]);

  // Choosing another month doesn't change the figures until the filter is applied.
  const statement = await textOf('[aria-labelledby=statement]');
  await press('Mês anterior');
  expect(await textOf('[aria-labelledby=statement]')).toBe(statement);
  await press('Aplicar filtro');
  await see('Nenhuma receita no período');
});

const LAST_MONTH = dayOf(new Date(new Date().setDate(0))); // no other test has entries in that month

async function openEntriesOfLastMonth(): Promise<void> {
  page = await openPage(`${hub.url}#/financial?tab=payables`);
  await press('Mês anterior');
  await press('Aplicar filtro');
}

test('staff can mark a marketplace’s payout as received, and undo this', async () => {
  const payout = { type: 'receivable', description: 'Repasse', amount: 100, netAmount: 85 } as const;
  await ask('financial:upsertRecord', { ...payout, dueDate: LAST_MONTH, integrationId: 'ifood' });
  await openEntriesOfLastMonth();
  await press('Marcar como recebido');
  await page.locator('::-p-aria([name="Marcar como pendente"])').wait();
  const received = await ask('financial:getRecords', { status: 'paid' });
  expect(received).toMatchObject({ records: [{ ...payout, integrationId: 'ifood' }] });
  await press('Marcar como pendente');
  await page.locator('::-p-aria([name="Marcar como recebido"])').wait();
});

test('when staff delete the only entry on the last page of a list, the previous page is shown', async () => {
  for (let count = 0; count < 50; count++) {
    await ask('financial:upsertRecord', { type: 'payable', description: 'Gás', amount: 1, dueDate: LAST_MONTH });
  }
  await openEntriesOfLastMonth();
  await press('Próxima página');
  const countRows = () => page.$$eval('tbody tr', (rows) => rows.length);
  await expect.poll(countRows, { timeout: 10_000 }).toBe(1);
  await press('Excluir');
  await page.locator('[role=dialog] ::-p-aria([name="Excluir"][role="button"])').click();
  await expect.poll(countRows, { timeout: 10_000 }).toBe(50);
});

test('changes on the register’s settings page are saved, also a category that staff have typed but not added', async () => {
  page = await openPage(`${hub.url}#/settings?tab=Caixa`);
  await fill('Nome da categoria', ' Vale Funcionário ');
  await page.keyboard.press('Enter');
  await page.locator('::-p-aria([name="Excluir Vale Funcionário"])').wait();
  await page.locator('::-p-aria([name="Modo Cego no Fechamento"][role="switch"])').click();
  await page.locator('::-p-aria([name="Canais de pedido"][role="switch"])').click();
  await fill('Nome da categoria', 'Gelo');
  await press('Salvar Configurações');
  await page.locator('::-p-aria([name="Excluir Gelo"])').wait();
  await expect
    .poll(() => ask('cash:getSettings'))
    .toMatchObject({
      cashBlindMode: false,
      cashReportConfig: { showChannels: true },
    });
  expect(await findBarriers(page)).toEqual([]);
});

test('the register offers only expense categories for an expense, not revenue categories', async () => {
  const { categories } = (await ask('financial:getCategories')) as { categories: { name: string }[] };
  expect(categories.map(({ name }) => name)).toContain('Vendas PDV / Caixa');
  await ask('cash:open', { pin: '1234' });
  page = await openPage(`${hub.url}#/orders`);
  await press('Despesa');
  await see('Identifique-se');
  await page.keyboard.type('1234');
  await page.keyboard.press('Enter');
  await page.locator('::-p-aria([name="Categoria"][role="combobox"])').click();
  await page.waitForSelector('[role=option]');
  const reasons = await page.$$eval('[role=option]', (options) => options.map(({ textContent }) => textContent));
  expect(reasons).toEqual(['Selecione...', 'Fornecedor', 'Vale Funcionário', 'Gelo']);
});

test('staff can type an amount while their PIN is being checked, but after a wrong PIN the amount is empty', async () => {
  page = await openPage(`${hub.url}#/orders`);
  // The check of a PIN takes until Shift is pressed.
  await page.evaluate(() => {
    const { invoke } = window.desktop!;
    const shift = () =>
      new Promise<void>((resolve) => addEventListener('keyup', ({ key }) => key === 'Shift' && resolve()));
    window.desktop!.invoke = async (channel, ...args) => {
      if (channel === 'cash:verifyPin') await shift();
      return invoke(channel, ...args);
    };
  });
  await press('Despesa');
  await see('Identifique-se');
  await page.keyboard.type('9999\n77');
  await page.keyboard.press('Shift');
  await see('PIN inválido');
  await see('Identifique-se');
  await page.keyboard.type('1234\n12345');
  await page.keyboard.press('Shift');
  await see('Identificado como: Ana');
  expect(await page.$eval('[role=dialog] input', ({ value }) => value)).toBe('123,45');

  // When the dialog closes, the focus returns to the button that opened it.
  await press('Fechar');
  const focused = () => page.evaluate(() => document.activeElement!.textContent);
  await expect.poll(focused).toBe('Despesa');
});

test('when staff close the register by keyboard, Enter leads from one sum to the next and then to the notes', async () => {
  page = await openPage(`${hub.url}#/orders`);
  await press('FECHAR CAIXA');
  await see('Identifique-se');
  await page.keyboard.type('1234\n');
  await see('Identificado como: Ana');
  await page.keyboard.type('\n\n\nFaltou 1,50 de troco');
  await press('CONFIRMAR FECHAMENTO');
  await see('Caixa Fechado');
  const [closed] = await ask('cash:history');
  expect(closed).toMatchObject({ countedPix: 0, notes: 'Faltou 1,50 de troco' });
});

test('all reports show matching figures for the same sales', async () => {
  page = await openPage(`${hub.url}#/reports`);
  const figures = {
    Hoje: ['R$ 1.234,56', 'R$ 617,28'],
    Vendas: ['R$ 1.234,56', 'Dinheiro\nR$ 1.200,00', 'Pix\nR$ 34,56', 'Cancelados\n1'],
    'Conferência de Caixa': ['Total Recebido\nR$ 1.234,56', 'Sangrias: −R$ 50,00', '↓ Falta R$ 10,00'],
    Produtos: ['Pizza\n\t1\tR$ 1.200,00', '97%', 'Suco\n\t1\tR$ 34,56', '3%'],
    Clientes: ['R$ 617,28'],
    Performance: ['Taxa de Cancelamento Total\n33%'],
    Histórico: ['Cliente desistiu', 'R$ 1.200,00', 'R$ 34,56'],
  };
  for (const [tab, expected] of Object.entries(figures)) {
    await openTab(tab);
    await seeLines(...expected);
    expect(await findBarriers(page)).toEqual([]);
  }
  await press('Ontem');
  await see('Nenhum pedido encontrado neste período.');
});

test('if the report for another day can’t be loaded, staff see an error instead of the figures shown before', async () => {
  await openTab('Vendas');
  await press('Hoje');
  await seeLines('Faturamento Total\nR$ 1.234,56');
  await hub.kill();
  await press('Atualizar');
  await seeLines('O que aparece abaixo é da última atualização e pode ter mudado.', 'R$ 1.234,56');
  await press('Ontem');
  await seeLines('Erro ao carregar dados do relatório', 'Tentar novamente');
  expect(await textOf('[role=tabpanel]')).not.toContain('1.234,56');
});
