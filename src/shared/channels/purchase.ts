import type {
  GoodsReceipt,
  InvoiceMatch,
  LineConversion,
  NewPurchase,
  PurchaseChange,
  PurchaseFilters,
  Replenishment,
} from '../schemas/purchasing';
import type { Product, PurchaseOrder, PurchaseOrderItem, Supplier } from '../types/records';

export interface PurchasePage {
  /** The purchase orders of this page, the newest first. `invoiceXml` is left out, because it is long. */
  orders: (Omit<PurchaseOrder, 'invoiceXml'> & { supplier: Supplier | null })[];
  /** The number of orders on all pages together. */
  total: number;
  page: number;
  limit: number;
}

export interface PurchaseOrderDetails extends PurchaseOrder {
  supplier: Supplier | null;
  items: (PurchaseOrderItem & { product: Product | null })[];
}

/** The supplier's data from the invoice. Fields that the invoice doesn't contain are empty strings. */
export type InvoiceIssuer = Record<
  | 'cnpj'
  | 'name'
  | 'tradeName'
  | 'ie'
  | 'im'
  | 'phone'
  | 'addressStreet'
  | 'addressNumber'
  | 'addressComplement'
  | 'addressNeighborhood'
  | 'addressCity'
  | 'addressState'
  | 'addressZip',
  string
>;

export type NFeFinancials = Pick<
  PurchaseOrder,
  | 'subtotal'
  | 'discount'
  | 'shippingCost'
  | 'otherCosts'
  | 'totalCost'
  | 'totalIcms'
  | 'totalIpi'
  | 'totalPis'
  | 'totalCofins'
  | 'totalIss'
  | 'totalTaxes'
>;

export type NFeItem = Pick<
  PurchaseOrderItem,
  | 'itemName'
  | 'itemCode'
  | 'itemEan'
  | 'itemNcm'
  | 'itemCfop'
  | 'unit'
  | 'quantityOrdered'
  | 'unitCost'
  | 'totalCost'
  | 'icmsBase'
  | 'icmsValue'
  | 'icmsRate'
  | 'icmsStBase'
  | 'icmsStValue'
  | 'ipiValue'
  | 'ipiRate'
  | 'pisValue'
  | 'cofinsValue'
>;

/** An invoice line and the product in our database that it belongs to. `productId` is null if no product was found. */
export type MatchedNFeItem = NFeItem & Pick<PurchaseOrderItem, 'productId' | 'matchStatus'> & { productName?: string };

/** A supplier's electronic invoice (NF-e). */
export interface ParsedNFe {
  /** The invoice's official key of 44 digits. */
  invoiceKey: string;
  invoiceNumber: string;
  invoiceSeries: string;
  /** The date as the invoice has it, such as "2026-12-25T10:00:00-03:00". */
  invoiceDate: string;
  supplier: InvoiceIssuer;
  financials: NFeFinancials;
  items: MatchedNFeItem[];
  xmlString: string;
  /** The id of the existing purchase order, if this invoice was imported before. */
  earlierOrderId?: number;
}

/** If one of these requests fails, it throws an error with a message for the user. */
export interface PurchaseChannels {
  /** Returns 50 orders on a page if no `limit` is given. */
  'purchase:list': (filters?: PurchaseFilters) => PurchasePage;
  'purchase:get': (id: number) => PurchaseOrderDetails;
  'purchase:create': (order: NewPurchase) => PurchaseOrder;
  /**
   * Changes a draft order. Send all its lines: those left out are deleted, and those without their `id` lose their
   * stored taxes.
   */
  'purchase:update': (change: { id: number; data: PurchaseChange }) => PurchaseOrderDetails;
  /** Converts a line to the stock's unit, such as from boxes to bottles. */
  'purchase:convertLine': (conversion: LineConversion) => PurchaseOrderDetails;
  /** Cancels the purchase order. Despite this request's name, the order isn't deleted, and stays in the list. */
  'purchase:delete': (id: number) => { success: true };
  /**
   * Adds received goods to the stock. They are booked under the signed-in user's name. `user` is only used if nobody is
   * signed in.
   */
  'purchase:receive': (receipt: GoodsReceipt & { user?: string }) => PurchaseOrderDetails;

  /** Reads an invoice for the screen. Nothing is stored. */
  'purchase:importNFe': (invoice: { xmlString: string }) => ParsedNFe;
  'purchase:createFromNFe': (choice: {
    parsedNFe: Pick<ParsedNFe, 'xmlString'>;
    matches?: InvoiceMatch[];
  }) => PurchaseOrder;
  'purchase:autoMatch': (request: { items: NFeItem[] }) => MatchedNFeItem[];

  /**
   * Turns suggested purchases into draft orders, one for each supplier. Products without a preferred supplier are left
   * out.
   */
  'purchase:fromSuggestions': (request: { suggestions: Replenishment }) => PurchaseOrder[];
}

export interface PurchaseEvents {}
