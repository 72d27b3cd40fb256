/*
 * Makes one exchange with the server: a metrics snapshot and an email address go out, and the
 * response is worked through in a fixed order, first version and slug, then orders, then table
 * calls. Without a token, it stops before the snapshot is made. A failed request is logged and
 * gives false.
 */
import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { messageOf } from '@main/utils/errors';
import { users } from '@shared/db/schema';
import { asc, desc, eq } from 'drizzle-orm';

import { cloudAccountService } from '../cloud-account.service';
import { loggerService } from '../logger.service';
import { metricsService } from '../metrics.service';
import { trackReachability } from '../outages';
import { fetchNews } from './api';
import { processPendingOrders } from './orders';
import { processPendingTableCalls } from './table-calls';

/** Sends sales figures, and fetches orders and table calls. Resolves to true if the server has answered. */
export async function pollDigitalMenu(): Promise<boolean> {
  if (!cloudAccountService.getAiToken()) return false;
  const snapshot = await metricsService.generateSnapshot();
  let news: Awaited<ReturnType<typeof fetchNews>>;
  try {
    news = await trackReachability('cardapio', () => fetchNews({ email: ownersEmail(), snapshot }));
  } catch (error) {
    loggerService.warn('DigitalMenuSync', `Erro na requisição unificada de polling: ${messageOf(error)}`);
    return false;
  }
  if (news.versao) keepVersion(news.versao.trim());
  if (news.slug) keepSlug(news.slug);
  await processPendingOrders(news.pendingOrders ?? []);
  await processPendingTableCalls(news.pendingTableCalls ?? []);
  return true;
}

/**
 * The comparison with 'admin' is itself the sort key, and true sorts above false, so an admin
 * comes first. Among equals, the lowest id wins.
 */
const ownersEmail = (): string =>
  db
    .select({ email: users.email })
    .from(users)
    .orderBy(desc(eq(users.role, 'admin')), asc(users.id))
    .limit(1)
    .get()?.email ?? '';

/**
 * An unchanged version is neither written nor announced again, however often it is polled.
 */
function keepVersion(version: string): void {
  if (version === readSetting('latest_version')) return;
  writeSetting('latest_version', version);
  announce('system:versionKnown', undefined);
}

function keepSlug(slug: string): void {
  const record = cloudAccountService.getStoreData();
  // The spread keeps the record's other fields.
  if (record && record.slug !== slug) cloudAccountService.saveStoreData({ ...record, slug });
}
