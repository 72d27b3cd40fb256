import { restaurants } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { cloudAccountService } from './cloud-account.service';
import { ErrorReporterService } from './error-reporter.service';

let db: Awaited<ReturnType<typeof freshDatabase>>;
beforeEach(async () => {
  db = await freshDatabase();
  db.delete(restaurants).run();
});
afterEach(() => void vi.useRealTimers());

function openReporter(answer: () => Response = () => Response.json({ reportId: 'r1' })) {
  const sent: Record<string, unknown>[] = [];
  const reporter = new ErrorReporterService(async (_url, request) => {
    sent.push(JSON.parse(request?.body as string) as Record<string, unknown>);
    return answer();
  });
  return { reporter, sent };
}

test('an error report names the error, the screen and the restaurant, and contains no secrets', async () => {
  const { reporter, sent } = openReporter();
  expect(await reporter.report({ errorName: '', extraData: { token: 'abc' } })).toEqual({
    success: true,
    reportId: 'r1',
  });
  db.insert(restaurants).values({ name: 'Cantina da Benta' }).run();
  cloudAccountService.saveStoreData({ user: { id: '7', name: 'Benta', email: 'benta@exemplo.com' } });
  await reporter.report({ errorMessage: 'Falhou', screen: '/pos' });

  expect(sent).toMatchObject([
    {
      errorName: 'Error',
      errorMessage: 'Unknown Error',
      screen: 'unknown',
      action: null,
      extraData: { token: '[REDACTED]' },
      userId: null,
      restaurantName: 'ZarnFood Desktop',
      userEmail: null,
    },
    { errorMessage: 'Falhou', userId: '7', restaurantName: 'Cantina da Benta', userEmail: 'benta@exemplo.com' },
  ]);
});

test('the same error isn’t reported again within 10 seconds, even if its first report couldn’t be sent', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { reporter, sent } = openReporter(() => {
    throw new Error('sem rede');
  });
  const start = 'x'.repeat(100);
  expect(await reporter.report({ errorMessage: `${start}1` })).toEqual({ success: false, error: 'sem rede' });
  expect(await reporter.report({ errorMessage: `${start}2` })).toEqual({ success: true });
  expect(sent).toHaveLength(1);

  await reporter.report({ errorMessage: start, screen: '/pos' });
  vi.setSystemTime(Date.now() + 10_000);
  await reporter.report({ errorMessage: start });
  expect(sent).toHaveLength(3);
});

test.each([
  ['Cheio', () => Response.json({ error: 'Cheio' }, { status: 500 })],
  ['HTTP 500', () => new Response('<h1>Erro</h1>', { status: 500 })],
])(
  'if the central server refuses an error report, the error reporter returns "%s" and doesn’t throw an error',
  async (error, answer) => {
    const { reporter } = openReporter(answer);
    expect(await reporter.report({})).toEqual({ success: false, error });
  },
);

test('if the error reporter is called without a report, it returns an error and sends nothing', async () => {
  const { reporter, sent } = openReporter();
  expect(await reporter.report(null as never)).toMatchObject({ success: false });
  expect(sent).toEqual([]);
});
