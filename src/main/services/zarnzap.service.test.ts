// Imported first, because other modules read the stand-ins' addresses when they are loaded.
import '@tests/support/whatsapp-chat';
import { greet, heard, isStatus, phone, stored, whatsapp } from '@tests/support/whatsapp-chat';
import { expect, test, vi } from 'vitest';

import { conversationService } from './conversation.service';
import { zarnZapService } from './zarnzap.service';

test('a double click on "send" sends a chat message only once', async () => {
  const conversationId = await greet();
  const send = () => conversationService.sendMessage({ conversationId, content: 'Já vai!' });
  // The second call starts while the first is still pending, as in a double click. If either
  // rejected, the test would fail, so the repeat must end quietly.
  await Promise.all([send(), send()]);
  expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(1);
  expect(stored().filter(({ content }) => content === 'Já vai!')).toHaveLength(1);
});

test('staff can send a customer the same answer twice within seconds if the customer has written in between', async () => {
  const conversationId = await greet();
  const send = () => conversationService.sendMessage({ conversationId, content: 'Já vai!' });
  await send();
  whatsapp.write(phone, { text: 'E agora?' });
  // The second send must wait until the customer's message is stored. Sent sooner, it would
  // directly repeat the first, as in the double-click test.
  await vi.waitFor(() => expect(stored().map(({ content }) => content)).toContain('E agora?'), 5000);
  await send();
  expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(2);
});

test('a customer gets a chat message only once if staff resend it after WhatsApp’s confirmation was lost', async () => {
  const conversationId = await greet();
  const send = () => conversationService.sendMessage({ conversationId, content: 'Já vai!' });
  whatsapp.loseAnswers(1);
  await expect(send()).rejects.toThrow('fora do ar');
  whatsapp.loseAnswers(0);
  // After a successful send, a message from the customer lets the same text go out again, as the
  // test above shows. Here the first try failed, so the second is a retry and mustn't arrive
  // twice.
  whatsapp.write(phone, { text: 'E agora?' });
  await vi.waitFor(() => expect(stored().map(({ content }) => content)).toContain('E agora?'), 5000);
  await isStatus('CONNECTED');
  await send();
  expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(1);
});

test('a message that staff send while WhatsApp is disconnected isn’t stored, and can be sent again later', async () => {
  const id = await greet();
  whatsapp.drop();
  // Until the service notices the drop, its status stays CONNECTED, and `connected()` would return
  // the client instead of refusing.
  await isStatus('DISCONNECTED');
  const failed = conversationService.sendMessage({ conversationId: id, content: 'Já vai!' });
  await expect(failed).rejects.toThrow('Serviço WhatsApp não está conectado.');
  expect(stored().some(({ content }) => content === 'Já vai!')).toBe(false);
  whatsapp.restore();
  await isStatus('CONNECTED');
  await conversationService.sendMessage({ conversationId: id, content: 'Já vai!' });
  expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(1);
});

test('the warning about an unlinked phone disappears when staff link a phone again or switch WhatsApp off', async () => {
  const link = async () => {
    await isStatus('QR_READY');
    whatsapp.scan();
    await isStatus('CONNECTED');
  };
  const isEnded = () => zarnZapService.getUnlinkedAt() !== null;
  const endOnPhone = async () => {
    whatsapp.unlink();
    await vi.waitFor(() => expect(isEnded()).toBe(true), 5000);
  };
  await endOnPhone();
  await link();
  expect(isEnded()).toBe(false);
  await endOnPhone();
  // The first pass starts with the warning showing, so `stop()` must clear it. The second starts
  // from the connection that `link()` made, where `logout()` forgets the session first so that
  // `onUnlinked` raises no new warning.
  for (const _state of ['ended', 'connected']) {
    // Without this `await`, `start()` could return early because `running` is still true.
    await zarnZapService.stop();
    zarnZapService.start();
    await isStatus('QR_READY');
    // Checked before `link()`, because `onOpen` would clear the warning too and hide a failure of
    // `stop()`.
    expect(isEnded()).toBe(false);
    await link();
  }
});
