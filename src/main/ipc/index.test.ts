import { IpcChannel } from '@shared/types/ipc.types';
import { expect, test } from 'vitest';

import { registerIpcHandlers } from './index';
import { getWindowHandler } from './register';

test('every request channel that is in use has a handler', () => {
  registerIpcHandlers();
  const unanswered = Object.values(IpcChannel).filter((channel) => !getWindowHandler(channel));
  expect(unanswered).toEqual([
    // These channels are listed in IpcChannel, but no screen sends requests on them.
    'conversations:archive',
    'pos:getActiveSession',
    'pos:addItem',
    'pos:removeItem',
    'pos:updateQuantity',
    'pos:getTableOrders',
    'tables:updated', // the name of an event, not of a request
    'ai:processMessage',
    'network:getCertStatus',
    'network:renewCertificate',
    'stock:updated', // the name of an event, not of a request
    'purchase:export',
  ]);
});
