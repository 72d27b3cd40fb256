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
  /** Newest first, without the invoices' own text. */
  orders: (Omit<PurchaseOrder, 'invoiceXml'> & { supplier: Supplier | null })[];
  /** Of all pages. */
  total: number;
  page: number;
  limit: number;
}

export interface PurchaseOrderDetails extends PurchaseOrder {
  supplier: Supplier | null;
  items: (PurchaseOrderItem & { product: Product | null })[];
}

/** The issuer, as far as the invoice names it. */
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

/** One line of an invoice, as it will stand in the purchase order. */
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

/** With the product that it seems to be. */
export type MatchedNFeItem = NFeItem & Pick<PurchaseOrderItem, 'productId' | 'matchStatus'> & { productName?: string };

/** A supplier's electronic invoice. */
export interface ParsedNFe {
  /** 44 digits. */
  invoiceKey: string;
  invoiceNumber: string;
  invoiceSeries: string;
  /** As the invoice writes it. */
  invoiceDate: string;
  supplier: InvoiceIssuer;
  financials: NFeFinancials;
  items: MatchedNFeItem[];
  xmlString: string;
  /** It was imported before: `items` are those of which nothing has come into the stock. */
  earlierOrderId?: number;
}

/** These answer with their data and reject with a message for the person at the screen. */
export interface PurchaseChannels {
  /** 50 on a page, unless it is said. */
  'purchase:list': (filters?: PurchaseFilters) => PurchasePage;
  'purchase:get': (id: number) => PurchaseOrderDetails;
  'purchase:create': (order: NewPurchase) => PurchaseOrder;
  /** A draft only. Lines that aren't sent go; those sent with their `id` keep what an invoice said of them. */
  'purchase:update': (change: { id: number; data: PurchaseChange }) => PurchaseOrderDetails;
  /** Counts a line as the stock does, until all of the order has arrived. */
  'purchase:convertLine': (conversion: LineConversion) => PurchaseOrderDetails;
  /** Cancels it. */
  'purchase:delete': (id: number) => { success: true };
  /** Who receives is whoever is signed in; `user` counts only where nobody is. */
  'purchase:receive': (receipt: GoodsReceipt & { user?: string }) => PurchaseOrderDetails;

  /** Reads an invoice and writes nothing. One that came into the stock whole is refused. */
  'purchase:importNFe': (invoice: { xmlString: string }) => ParsedNFe;
  /** Makes a draft of it, with the supplier and the products that are new. What counts is the invoice's own text. */
  'purchase:createFromNFe': (choice: {
    parsedNFe: Pick<ParsedNFe, 'xmlString'>;
    matches?: InvoiceMatch[];
  }) => PurchaseOrder;
  'purchase:autoMatch': (request: { items: NFeItem[] }) => MatchedNFeItem[];

  /** One draft for each preferred supplier. Products without one are left out. */
  'purchase:fromSuggestions': (request: { suggestions: Replenishment }) => PurchaseOrder[];
}

export interface PurchaseEvents {}
