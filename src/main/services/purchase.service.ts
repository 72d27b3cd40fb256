import { importInvoice, readForImport } from './purchasing/invoice-import';
import { cancelOrder, convertLine, createOrder, getOrder, listOrders, updateOrder } from './purchasing/orders';
import { matchItems } from './purchasing/product-matching';
import { receiveOrder } from './purchasing/receipt';
import { createSuggestedOrders } from './purchasing/replenishment';

/** The restaurant's orders to its suppliers, from the draft or the imported invoice until the goods are in stock. */
export class PurchaseService {
  readonly list = listOrders;
  readonly get = getOrder;
  readonly create = createOrder;
  readonly update = updateOrder;
  readonly convertLine = convertLine;
  readonly cancel = cancelOrder;
  readonly receiveOrder = receiveOrder;
  readonly generateFromSuggestions = createSuggestedOrders;

  readonly importNFeXml = readForImport;
  readonly createFromNFe = importInvoice;
  readonly autoMatchNFeItems = matchItems;
}

export const purchaseService = new PurchaseService();
