/*
 * Reads and changes the paired store's state at 99Food: its details, whether it is open, and who
 * confirms new orders. The calls go through `askStore`, which makes sure of a valid token first.
 * Changes are sent to 99Food before anything local happens, so a refusal leaves the stored
 * settings and the polling untouched.
 */
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { ConfirmMethod, NineFoodShopStatus } from '@shared/channels/ninefood';
import { z } from 'zod';

import { loggerService } from '../logger.service';
import { text } from '../marketplaces/fields';
import { ninefood } from './access';
import { askOrRefuse } from './api';
import { ordersPolling } from './polling';

const OPEN = 1;
const CLOSED = 2;

/**
 * Null stays null and isn't coerced to 0, because `nullable` wraps the coercion. A missing or
 * unreadable number also becomes null, so one bad field doesn't spoil the whole status.
 */
const maybe = z.coerce.number().nullable().catch(null);
const shopDetail = z.object({
  shop_id: text,
  app_shop_id: text,
  name: text,
  logo_img: text,
  addr: text,
  biz_status: maybe,
  sub_biz_status: maybe,
  promise_produce_time: maybe,
});

/**
 * Takes the same arguments as `askOrRefuse`. Calling that directly would skip the token check.
 */
async function askStore(...details: Parameters<typeof askOrRefuse>): Promise<unknown> {
  if (!(await ninefood.ensureValidToken())) throw new Refusal('Token de acesso indisponível');
  return askOrRefuse(...details);
}

/**
 * Missing details become null. The store counts as open only if `biz_status` is exactly 1, so an
 * unknown status shows as not open.
 */
export async function getMerchantStatus(): Promise<{ status: NineFoodShopStatus }> {
  const shop = shopDetail.parse(await askStore('/v1/shop/shop/detail'));
  return {
    status: {
      shopId: shop.shop_id ?? null,
      appShopId: shop.app_shop_id ?? null,
      name: shop.name ?? null,
      logoUrl: shop.logo_img ?? null,
      address: shop.addr ?? null,
      isOpen: shop.biz_status === OPEN,
      bizStatus: shop.biz_status,
      subBizStatus: shop.sub_biz_status,
      promiseProduceTime: shop.promise_produce_time,
    },
  };
}

export async function setMerchantStatus({ operation }: { operation: 'open' | 'close' }): Promise<void> {
  const opens = operation === 'open';
  await askStore('/v1/shop/shop/setStatus', {
    body: opens ? { biz_status: OPEN, auto_switch: 3 } : { biz_status: CLOSED },
  });
  loggerService.info('99Food', `Status da loja 99Food alterado para: ${operation} com sucesso!`);
  // Fetches orders at once instead of waiting for the next regular pass. The result isn't awaited,
  // so the caller needn't wait for the poll.
  if (opens) void ordersPolling.poll();
}

/**
 * The parameter's type doesn't exist at run time, so the value is checked here before 99Food is
 * asked.
 */
const confirmMethod = z.object({ method: z.literal([1, 2], 'Método de confirmação desconhecido') });

/** Sets whether new orders are confirmed in ZarnFood or on 99Food's tablet. */
export async function setConfirmMethod(change: { method: ConfirmMethod }): Promise<void> {
  const { method } = readInput(confirmMethod, change);
  await askStore('/v1/shop/shop/setconfirmmethod', { body: { order_confirm_method: method } });
  // Store the method only after 99Food has accepted it. Otherwise, ZarnFood and the tablet might each leave the
  // confirmation to the other.
  ninefood.update({ settings: { confirmMethod: method } });
  loggerService.info('99Food', `Método de confirmação: ${method === 2 ? 'OPENAPI' : 'BAPP'}`);
}
