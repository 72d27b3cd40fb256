/*
 * Tests the notification service from the outside: settings are saved through the IPC handlers or
 * written raw, and the results are read from two places. The mocked `showNotification` collects
 * desktop notices, and `recordAnnouncements` collects the events sent to ZarnFood's screens.
 * Keeping the two apart shows which of them a setting switches off. Each test starts with a fresh
 * database, but they share one service instance.
 */
import { writeRawSetting } from '@main/db/settings';
import { ipcDispatcher } from '@main/ipc/dispatcher';
import { registerNotificationsHandlers } from '@main/ipc/notifications.handlers';
import * as pages from '@main/shell/pages';
import { DEFAULT_NOTIFICATIONS_CONFIG, type NotificationsConfig } from '@shared/schemas/notifications';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { notificationsService } from './notification.service';

// Replaces the real desktop notice, so that the tests can read its arguments.
vi.mock('@main/shell/pages', () => ({ showNotification: vi.fn<typeof pages.showNotification>() }));
const desktop = vi.mocked(pages.showNotification);

// Needed once, before the tests dispatch anything: it connects the channels to the service.
registerNotificationsHandlers();
beforeEach(async () => {
  await freshDatabase();
  // Only `setTimeout` is faked. The clock and the other timers stay real.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
});
afterEach(() => {
  // Must run while the timers are still fake and before the mock is reset. A desktop notice that
  // is still held back then comes out here and is wiped, instead of turning up in the next test.
  vi.runAllTimers();
  vi.useRealTimers();
  desktop.mockReset();
});

const ORDER = { id: 12, source: 'counter', total: 45.9 };
/**
 * Fills in the defaults, so a test names only the settings that it changes.
 */
const save = (config: Partial<NotificationsConfig>) =>
  ipcDispatcher.dispatch('notifications:updateConfig', { ...DEFAULT_NOTIFICATIONS_CONFIG, ...config });

// The third column is what the desktop notice must contain besides title and text, or undefined if
// none may appear. Switching sounds off doesn't hide the notice but makes it silent. Switching
// desktop notices off leaves the sound on.
test.each([
  ['all on', {}, { silent: false }, 'new_order_counter'],
  ['sounds off', { sounds: false }, { silent: true }, null],
  ['desktop notices off', { system: false }, undefined, 'new_order_counter'],
  ['new orders off', { events: { ...DEFAULT_NOTIFICATIONS_CONFIG.events, newOrder: false } }, undefined, null],
])(
  'a new order always reaches the order board, but its desktop notice and its sound can be switched off: %s',
  async (...row) => {
    const [, config, shown, sound] = row;
    await save(config);
    const announced = recordAnnouncements();
    notificationsService.notifyNewOrder(ORDER);
    expect(desktop.mock.calls.map(([notice]) => notice)).toEqual(
      shown ? [{ title: '🔔 Novo Pedido Recebido', body: 'Pedido #12 - BALCÃO\nTotal: R$\u00a045,90', ...shown }] : [],
    );
    // Both events are sent even if sounds and notices are off, because the order board reloads on them.
    expect(announced).toEqual([
      { event: 'notification:new', payload: { type: 'new_order', data: ORDER, sound } },
      { event: 'order:new', payload: { ...ORDER, orderId: 12 } },
    ]);
  },
);

// Only the sound's name is borrowed from iFood. The order's data must still say "99food".
test('a new 99Food order plays the same sound as an iFood order', () => {
  const announced = recordAnnouncements();
  notificationsService.notifyNewOrder({ ...ORDER, source: '99food' });
  expect(announced[0]).toMatchObject({ payload: { data: { source: '99food' }, sound: 'new_order_ifood' } });
});

test('forty new orders at once show two desktop notices: the first order, then the other 39 together', () => {
  // All forty arrive before any timer runs, so those after the first are gathered into one notice.
  // Its title gives their number, 40 - 1 = 39, and its text is that of the latest order.
  for (let id = 1; id <= 40; id++) notificationsService.notifyNewOrder({ ...ORDER, id });
  vi.runAllTimers();
  expect(desktop.mock.calls).toMatchObject([
    [{ title: '🔔 Novo Pedido Recebido', body: expect.stringContaining('#1 ') }],
    [{ title: '🔔 Novo Pedido Recebido (39)', body: expect.stringContaining('#40 ') }],
  ]);
});

// The test button passes `force`, which overrides both switches. That is why `silent` is false
// here although sounds are off.
test('a test notice is shown and heard even if staff have switched notices and sounds off', async () => {
  await save({ sounds: false, system: false });
  const announced = recordAnnouncements();
  await ipcDispatcher.dispatch('notification:test', 'new_message');
  expect(desktop).toHaveBeenCalledWith({
    title: '💬 Mensagem de Cliente Teste',
    body: 'Esta é uma mensagem de teste!',
    silent: false,
  });
  expect(announced).toMatchObject([{ payload: { sound: 'new_message' } }]);
});

test('staff get no notice about a new ZarnFood version if the stored settings don’t mention such notices', () => {
  const announced = recordAnnouncements();
  // Takes `updateAvailable` out of a copy, so the shared defaults stay intact for the other tests.
  const { updateAvailable: _, ...events } = DEFAULT_NOTIFICATIONS_CONFIG.events;
  // Written raw, because `save` would go through the service's own check of the settings.
  writeRawSetting('notifications_config', JSON.stringify({ ...DEFAULT_NOTIFICATIONS_CONFIG, events }));
  notificationsService.notifyUpdateAvailable('1.1.0');
  expect(announced).toEqual([]);
});

// The defaults are in force and only the count is 0, so the test also holds if birthday notices
// are switched on.
test('staff get no birthday notice on a day when no customer has a birthday', () => {
  const announced = recordAnnouncements();
  notificationsService.notifyBirthdaysToday(0);
  expect(announced).toEqual([]);
});

test('if the stored notification settings are damaged, the defaults apply', async () => {
  // The JSON breaks off after the colon, so it can't be parsed.
  writeRawSetting('notifications_config', '{"sounds":');
  expect(await ipcDispatcher.dispatch('notifications:getConfig')).toEqual(DEFAULT_NOTIFICATIONS_CONFIG);
});

// Null isn't a record, so the service passes `false` to the schema, which refuses it. The
// dispatcher reports this as an answer and doesn't throw.
test('a request to save notification settings is refused if it contains no settings', async () => {
  expect(await ipcDispatcher.dispatch('notifications:updateConfig', null)).toMatchObject({ success: false });
});

test('if a notice can’t be shown on the desktop, ZarnFood’s own screens still get it', () => {
  // The service turns to the desktop before it announces the notice. An error that escaped from
  // there would keep the notice from the screens.
  desktop.mockImplementation(() => {
    throw new Error('sem área de trabalho');
  });
  const announced = recordAnnouncements();
  // The stock of 0.5 must appear as "0,5", with a decimal comma. The threshold of 1 isn't part of
  // the text.
  notificationsService.notifyStockAlert('Queijo', 'low_stock', 0.5, 1);
  expect(announced).toMatchObject([
    {
      payload: {
        title: '⚠️ Alerta de Estoque',
        message: 'O produto Queijo está com estoque baixo (0,5).',
        sound: 'warning',
      },
    },
  ]);
});
