import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { SETTINGS_GROUPS } from '@renderer/pages/Settings/tabs';
import type { Invoke } from '@shared/channels';
import type { OpeningHours } from '@shared/types/opening-hours';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

/** The directory of postal codes answers when this promise resolves. */
let answering = Promise.resolve();
const directory = createServer((_request, response) => {
  const address = { logradouro: 'Avenida Paulista', bairro: 'Bela Vista', localidade: 'São Paulo', uf: 'SP' };
  void answering.then(() => response.setHeader('Content-Type', 'application/json').end(JSON.stringify(address)));
});
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  await new Promise<void>((resolve) => directory.listen(0, '127.0.0.1', resolve));
  const { port } = directory.address() as AddressInfo;
  const restaurant = await openRestaurant({ env: { ZARNFOOD_VIACEP_URL: `http://127.0.0.1:${port}` } });
  ask = restaurant.ask;
  page = await openPage(restaurant.hub.url);
}, 60_000);

afterAll(() => void directory.close());

const { fill, openSettings, press, seeToast } = actionsOn(() => page);

test('a typed postal code fills in the restaurant’s address', async () => {
  await ask('restaurant:update', { addressZip: '99999-9999' });
  await openSettings('Restaurante');
  await press('Salvar Dados do Restaurante');
  await seeToast('deve conter 8 dígitos');
  await page.locator('input[name=addressZip]').fill('01310-100');
  await seeToast('Endereço preenchido automaticamente pelo CEP!');
  await press('Salvar Dados do Restaurante');
  await seeToast('Configurações do restaurante salvas');
  const address = { addressZip: '01310100', addressStreet: 'Avenida Paulista', addressState: 'SP' };
  expect(await ask('restaurant:get')).toMatchObject(address);
});

test('a street that staff type while its postal code is looked up stays in its field', async () => {
  let answer!: () => void;
  answering = new Promise((resolve) => (answer = resolve));
  const read = (name: string) => page.$eval(`input[name=${name}]`, (input) => (input as HTMLInputElement).value);
  await fill('Bairro', 'Centro');
  await fill('CEP do Restaurante (Obrigatório)', '01419001');
  await fill('Logradouro (Rua)', 'Alameda Santos');
  answer();
  await expect.poll(() => read('addressNeighborhood')).toBe('Bela Vista');
  expect(await read('addressStreet')).toBe('Alameda Santos');
  await page.reload();
});

test('closing the restaurant on Sundays doesn’t close it on other days', async () => {
  await page.reload(); // closes the last test's toast, which has the same text as the one that this test waits for
  await press('Domingo: aberto', 'switch');
  await press('Salvar Dados do Restaurante');
  await seeToast('Configurações do restaurante salvas');
  const { openingHours } = (await ask('restaurant:get'))!;
  const hours = JSON.parse(openingHours) as Record<string, { active: boolean }>;
  expect(Object.keys(hours)).toHaveLength(7);
  expect([hours.seg!.active, hours.dom!.active]).toEqual([true, false]);
});

test('opening hours aren’t saved while one of them is no time, and the typed text stays in its field', async () => {
  await page.reload(); // closes the last test's toast
  const closing = page.locator('::-p-aria([name="Segunda: fecha às"])');
  const monday = async () => (JSON.parse((await ask('restaurant:get'))!.openingHours) as OpeningHours).seg;
  const before = await monday();
  await closing.fill('24:30');
  await press('Salvar Dados do Restaurante');
  await seeToast('"24:30" não é um horário válido');
  expect(await monday()).toEqual(before);
  await closing.filter((field) => (field as HTMLInputElement).value === '24:30').fill('24h');
  await page.keyboard.press('Enter');
  await seeToast('Configurações do restaurante salvas');
  expect(await monday()).toEqual({ ...before, close: '00:00' });
});

test('when staff reach a field with the Tab key, the save button doesn’t cover the field', async () => {
  await page.locator('input[name=name]').click();
  const isCovered = () =>
    page.$eval('form > :has(> [type=submit])', (bar) => {
      const field = document.activeElement!;
      return !bar.contains(field) && field.getBoundingClientRect().bottom > bar.getBoundingClientRect().top;
    });
  for (let presses = 0; presses < 30; presses++) {
    await page.keyboard.press('Tab');
    expect(await isCovered()).toBe(false);
  }
});

test('when staff switch to delivery fees by district, the fixed fee and the fees by distance stay stored', async () => {
  await ask('restaurant:update', { deliveryFee: 6 });
  await openSettings('Operações');
  await press('Salvar Configurações de Operação');
  await expect
    .poll(() => ask('digitalMenu:getDeliveryConfig'))
    .toMatchObject({ mode: 'fixed', fee: 6, maxRadiusKm: 5 });
  await press('Por Bairro', 'radio');
  await page.locator('::-p-aria([name="Nome do Bairro"])').fill(' Centro ');
  await page.keyboard.press('Enter');
  await page.locator('aside a[href="#/orders"]').click();
  await press('Continuar Editando');
  await press('Taxa (R$)', 'textbox');
  await page.keyboard.type('5');
  await page.keyboard.press('Backspace'); // a deleted fee adds no district, and doesn't keep staff from saving
  await press('Salvar Configurações de Operação');
  await expect
    .poll(() => ask('digitalMenu:getDeliveryConfig'))
    .toMatchObject({
      mode: 'neighborhood',
      fee: 6,
      ranges: [{ maxKm: 3 }, { maxKm: 7 }],
      zones: [{ bairro: 'Centro', taxa: 0 }],
    });
  expect(await ask('restaurant:get')).toMatchObject({ deliveryFee: 6 });
});

test.each([
  [
    'district',
    {
      mode: 'Por Bairro',
      place: ['Nome do Bairro', 'Bela Vista'],
      fee: ['Taxa (R$)', 'Informe a taxa do bairro'],
      saved: {
        zones: [
          { bairro: 'Centro', taxa: 0 },
          { bairro: 'Bela Vista', taxa: 7 },
        ],
      },
    },
  ],
  [
    'distance range',
    {
      mode: 'Por Distância (KM)',
      place: ['Distância Máxima (km)', '12'],
      fee: ['Taxa de Entrega (R$)', 'Informe a taxa da faixa'],
      saved: { ranges: [{ maxKm: 3 }, { maxKm: 7 }, { maxKm: 12, fee: 7 }] },
    },
  ],
] as const)(
  'saving the delivery fees also saves a %s that staff have typed but not added',
  async (_, { mode, place: [placeField, place], fee: [feeField, missingFee], saved }) => {
    await page.reload(); // closes the last test's toast
    await press(mode, 'radio');
    await fill(placeField, place);
    await press('Salvar Configurações de Operação');
    await seeToast(missingFee);
    await fill(feeField, '700');
    await press('Salvar Configurações de Operação');
    await seeToast('Configurações de operações e entrega salvas');
    expect(await ask('digitalMenu:getDeliveryConfig')).toMatchObject(saved);
    const typed = await page.$eval(`::-p-aria([name="${placeField}"])`, (field) => (field as HTMLInputElement).value);
    expect(typed).toBe('');
  },
);

const signInAsRui = () => ask('cash:verifyPin', { pin: '4321', roles: ['operator'] });

test('a new team member can sign in with their PIN', async () => {
  await openSettings('Equipe & Comanda');
  await press('Adicionar Usuário');
  await fill('Nome do Colaborador', 'Rui');
  await press('Salvar Acesso');
  await seeToast('Nome e PIN são obrigatórios');
  await fill('PIN de Acesso', '4321');
  await press('Salvar Acesso');
  await seeToast('Membro adicionado');
  expect(await signInAsRui()).toMatchObject({ success: true, user: { name: 'Rui' } });
});

test('a team member who is set to inactive can’t sign in any more', async () => {
  await press('Editar Rui');
  expect(await findBarriers(page)).toEqual([]);
  await press('Status', 'combobox');
  await press('Inativo', 'option');
  await press('Salvar Acesso');
  await seeToast('Membro da equipe atualizado');
  expect(await signInAsRui()).toMatchObject({ success: false });
});

test('a team member can be removed', async () => {
  await press('Remover Rui');
  await page.locator('[role=alertdialog], [role=dialog]').wait();
  await press('Remover');
  await seeToast('Usuário removido');
  expect(await ask('comanda:listWaiters')).toHaveLength(1);
});

test('settings for printing and notifications are saved as soon as they are switched', async () => {
  await openSettings('Impressão');
  await press('Imprimir na Cozinha', 'switch');
  await seeToast('Impressão de cozinha atualizada');
  expect(await ask('ai:getConfig')).toMatchObject({ global_auto_print_kitchen: true });

  await openSettings('Notificações');
  await press('Aniversariantes', 'switch');
  await seeToast('Configurações salvas');
  expect(await ask('notifications:getConfig')).toMatchObject({
    sounds: true,
    volume: 80,
    events: { birthdays: false, newOrder: true, updateAvailable: true },
  });
});

test('a backup that staff have just made appears in the list of backups', async () => {
  await openSettings('Backup e Manutenção');
  await press('Fazer Cópia Agora');
  await page.locator('::-p-aria([name="Remover backup"])').wait();
  expect(await ask('backup:list')).toHaveLength(1);
});

test('a backup is deleted only after a confirmation', async () => {
  await press('Remover backup');
  await press('Cancelar');
  expect(await ask('backup:list')).toHaveLength(1);
  await press('Remover backup');
  await press('Excluir');
  await page.locator('::-p-text(Nenhum backup encontrado nesta pasta.)').wait();
});

test.each(SETTINGS_GROUPS.flatMap(({ tabs }) => tabs.map(({ name }) => name)))(
  'the settings tab "%s" has no accessibility problems',
  async (name) => {
    await openSettings(name);
    await page.waitForFunction(() => !document.body.innerText.includes('Carregando'));
    expect(await findBarriers(page)).toEqual([]);
  },
);
