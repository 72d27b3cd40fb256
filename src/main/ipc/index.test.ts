import { IpcChannel } from '@shared/types/ipc.types';
import { expect, test } from 'vitest';

import { registerIpcHandlers } from './index';
import { getWindowHandler } from './register';

test('whatever a screen may ask is answered', () => {
  registerIpcHandlers();
  const unanswered = Object.values(IpcChannel).filter((channel) => !getWindowHandler(channel));
  expect(unanswered).toEqual([
    // Names without a request: no screen can ask them.
    'conversations:archive',
    'pos:getActiveSession',
    'pos:addItem',
    'pos:removeItem',
    'pos:updateQuantity',
    'pos:getTableOrders',
    'tables:updated', // an event
    'ai:processMessage',
    'network:getCertStatus',
    'network:renewCertificate',
    'stock:updated', // an event
    'purchase:export',
  ]);
});
