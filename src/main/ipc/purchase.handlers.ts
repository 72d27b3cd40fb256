/*
 * Connects the purchase request channels to `purchaseService`, mostly by passing the payload
 * straight on. No channel here names an access level, so `handle` applies its default, `managers`:
 * besides this computer's own windows, only admins may send these requests.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { purchaseService } from '../services/purchase.service';
import { done } from './attempt';
import { nameOf } from './caller';
import { handle } from './register';

export function registerPurchaseHandlers(): void {
  handle(IpcChannel.PURCHASE_LIST, (_event, filters) => purchaseService.list(filters));
  handle(IpcChannel.PURCHASE_GET, (_event, id) => purchaseService.get(id));
  handle(IpcChannel.PURCHASE_CREATE, (_event, order) => purchaseService.create(order));
  handle(IpcChannel.PURCHASE_UPDATE, (_event, { id, data }) => purchaseService.update(id, data));
  handle(IpcChannel.PURCHASE_CONVERT_LINE, (_event, conversion) => purchaseService.convertLine(conversion));
  handle(IpcChannel.PURCHASE_DELETE, (_event, id) => done(() => purchaseService.cancel(id)));
  // `user` is taken out of the payload, so the receipt doesn't contain it. The service gets the
  // name separately, as `nameOf` resolves it.
  handle(IpcChannel.PURCHASE_RECEIVE, async (caller, { user, ...receipt }) =>
    purchaseService.receiveOrder(receipt, await nameOf(caller, user)),
  );

  handle(IpcChannel.PURCHASE_IMPORT_NFE, (_event, { xmlString }) => purchaseService.importNFeXml(xmlString));
  // Only the XML text of the parsed invoice is passed on. Changes that a screen makes to other
  // fields of `parsedNFe` have no effect.
  handle(IpcChannel.PURCHASE_CREATE_FROM_NFE, (_event, { parsedNFe, matches }) =>
    purchaseService.createFromNFe(parsedNFe.xmlString, matches),
  );
  handle(IpcChannel.PURCHASE_AUTO_MATCH, (_event, { items }) => purchaseService.autoMatchNFeItems(items));

  handle(IpcChannel.PURCHASE_FROM_SUGGESTIONS, (_event, { suggestions }) =>
    purchaseService.generateFromSuggestions(suggestions),
  );
}
