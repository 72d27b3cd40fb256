/*
 * Connects the stock channels to `stockService`: levels and movements, adjustments, analyses,
 * stock counts, settings and recipes. Where a change needs a person's name, the handler waits for
 * that name before it calls the service, instead of passing on the one in the request unchanged.
 * Channels without an access level keep the default, `managers`.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { stockService } from '../services/stock.service';
import { done } from './attempt';
import { nameOf } from './caller';
import { handle } from './register';

export function registerStockHandlers(): void {
  handle(IpcChannel.STOCK_DASHBOARD, () => stockService.getStockDashboard());
  handle(IpcChannel.STOCK_GET_PRODUCTS, (_event, categoryId) => stockService.getInventorySnapshot(categoryId));
  handle(IpcChannel.STOCK_GET_MOVEMENTS, (_event, filters) => stockService.getAllMovements(filters));
  handle(IpcChannel.STOCK_PRODUCT_MOVEMENTS, (_event, { productId, dateRange }) =>
    stockService.getProductMovements(productId, dateRange),
  );
  // Only for this computer's own windows: the file is saved on this computer and shown in its folder.
  handle(IpcChannel.STOCK_EXPORT, (_event, filters) => stockService.exportMovements(filters), 'window');
  // For all staff: the sidebar, which everybody sees, shows the number of alerts.
  handle(IpcChannel.STOCK_GET_ALERTS, (_event, filter) => stockService.getStockAlerts(filter), 'staff');

  // `user` must come after the spread, so that the resolved name replaces the one in the request.
  // The name is looked up inside the callback, so an error there goes through `done` just like an
  // error of the adjustment itself.
  handle(IpcChannel.STOCK_MANUAL_ADJUST, (caller, adjustment) =>
    done(async () => stockService.manualAdjust({ ...adjustment, user: await nameOf(caller, adjustment.user) })),
  );
  // Here the name is a separate argument, so `user` is removed from the batch first.
  handle(IpcChannel.STOCK_BATCH_ADJUST, (caller, { user, ...batch }) =>
    done(async () => stockService.batchAdjust(batch, await nameOf(caller, user))),
  );
  handle(IpcChannel.STOCK_ACKNOWLEDGE_ALERT, (caller, { alertId, user }) =>
    done(async () => stockService.acknowledgeAlert(alertId, await nameOf(caller, user))),
  );

  handle(IpcChannel.STOCK_ABC_CURVE, (_event, period) => stockService.calculateABCCurve(period));
  handle(IpcChannel.STOCK_REPLENISHMENT, (_event, request) => stockService.getReplenishmentSuggestions(request));
  handle(IpcChannel.STOCK_TURNOVER, (_event, period) => stockService.getStockTurnover(period));
  handle(IpcChannel.STOCK_CMV, (_event, period) => stockService.getCMV(period));

  handle(IpcChannel.STOCK_BALANCE_LIST, (_event, lines) => stockService.listStockCounts(lines));
  // This isn't wrapped in `done`, because the screen needs what the service returns for the new
  // count. An error therefore rejects the handler's promise.
  handle(IpcChannel.STOCK_BALANCE_CREATE, async (caller, { user, ...count }) =>
    stockService.createStockCount(count, await nameOf(caller, user)),
  );
  handle(IpcChannel.STOCK_BALANCE_SAVE, (_event, { countId, items }) =>
    done(() => stockService.saveStockCount(countId, items)),
  );
  // The counted items travel with the submission, in the same form as when a count is saved.
  handle(IpcChannel.STOCK_BALANCE_SUBMIT, (caller, { countId, items, user }) =>
    done(async () => stockService.submitStockCount(countId, items, await nameOf(caller, user))),
  );
  // The approver is whoever `caller.user()` resolves to. Only `countId` is read from the payload,
  // so a request can't name somebody else as the approver.
  handle(IpcChannel.STOCK_BALANCE_APPROVE, ({ user }, { countId }) =>
    done(async () => stockService.approveStockCount(countId, await user())),
  );

  // All staff may read the settings, but changing them keeps the default access.
  handle(IpcChannel.STOCK_GET_SETTINGS, () => stockService.getSettings(), 'staff');
  handle(IpcChannel.STOCK_UPDATE_SETTINGS, (_event, settings) => done(() => stockService.updateSettings(settings)));

  handle(IpcChannel.STOCK_GET_RECIPE, (_event, productId) => stockService.getProductRecipe(productId));
  handle(IpcChannel.STOCK_SAVE_RECIPE, (_event, { productId, items }, only) =>
    done(() => stockService.saveProductRecipe(productId, items, only)),
  );
  handle(IpcChannel.STOCK_RECALC_RECIPE_COST, (_event, productId) =>
    done(() => stockService.recalcRecipeCost(productId)),
  );
}
