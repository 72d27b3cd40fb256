import type { ErrorReport } from '@shared/channels/logger';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { ErrorTracker } from './error-tracker';
import { RequestRefused } from './errors';

let sent: ErrorReport[];
let tracker: ErrorTracker;

beforeEach(() => {
  sent = [];
  tracker = new ErrorTracker();
  vi.useFakeTimers();
  vi.stubGlobal('location', { hash: '#/orders' });
  vi.stubGlobal('window', { desktop: { invoke: async (_channel: string, report: ErrorReport) => sent.push(report) } });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('the same error is reported at most once in ten seconds for each page', async () => {
  const failure = { errorName: 'TypeError', errorMessage: 'x is undefined' };
  await tracker.report(failure);
  vi.advanceTimersByTime(9_999);
  await tracker.report(failure);
  expect(sent).toHaveLength(1);
  location.hash = '#/menu';
  await tracker.report(failure);
  expect(sent.map(({ screen }) => screen)).toEqual(['/orders', '/menu']);
  location.hash = '#/orders';
  vi.advanceTimersByTime(1);
  await tracker.report(failure);
  expect(sent).toHaveLength(3);
});

test('an error report lists the last fifteen events, and the last of them is the error itself', async () => {
  for (let step = 1; step <= 20; step++) tracker.recordAction(`Passo ${step}`);
  await tracker.report({ errorMessage: 'caiu' });
  const { breadcrumbs } = sent[0]!.extraData as { breadcrumbs: { message: string }[] };
  expect(breadcrumbs).toHaveLength(15);
  expect(breadcrumbs.at(-1)!.message).toBe('Falha: Error - caiu');
});

test('an error report names the user’s last action before the error', async () => {
  tracker.recordAction('Abriu a mesa 5');
  tracker.recordAction('Fechou a conta');
  await tracker.report({ errorMessage: 'caiu' });
  expect(sent[0]!.action).toBe('Fechou a conta');
});

test('an error report that can’t reach the back end causes no further error', async () => {
  vi.stubGlobal('window', { desktop: { invoke: () => Promise.reject(new Error('sem conexão')) } });
  vi.spyOn(console, 'warn').mockReturnValue();
  await expect(tracker.report({})).resolves.toBeUndefined();
});

test('unexpected errors are reported, but requests that the back end has refused are not', () => {
  const { error } = console;
  console.error = () => {};
  vi.stubGlobal('document', { addEventListener: () => {} });
  const rejected: ((event: { reason: unknown }) => void)[] = [];
  Object.assign(window, {
    addEventListener: (event: string, hear: () => void) => event === 'unhandledrejection' && rejected.push(hear),
  });
  tracker.init();
  for (const reason of [
    new RequestRefused({ success: false, error: 'Senha incorreta' }),
    Object.assign(new Error('O pedido não existe mais.'), { code: 'order_not_found' }),
    new TypeError('x is undefined'),
  ]) {
    console.error('Erro ao salvar:', reason);
    rejected[0]!({ reason });
  }
  console.error = error;
  expect(sent.map(({ errorMessage }) => errorMessage)).toEqual(['Erro ao salvar: x is undefined', 'x is undefined']);
});
