import type { NewSupplier, ProductLink, SupplierChange, SupplierFilters } from '../schemas/purchasing';
import type { Product, ProductSupplier, PurchaseOrder, Supplier } from '../types/records';

export interface SupplierPage {
  /** By name. */
  suppliers: (Supplier & { productCount: number })[];
  /** Of all pages. */
  total: number;
  page: number;
  limit: number;
}

export interface SupplierDetails extends Supplier {
  products: (ProductSupplier & { product: Product })[];
  /** The 10 newest. */
  purchases: PurchaseOrder[];
}

/** These answer with their data and reject with a message for the person at the screen. */
export interface SupplierChannels {
  /** The active ones, 50 on a page, unless it is said. */
  'supplier:list': (filters?: SupplierFilters) => SupplierPage;
  'supplier:get': (id: number) => SupplierDetails;
  'supplier:create': (supplier: NewSupplier) => Supplier;
  'supplier:update': (change: { id: number; data: SupplierChange }) => Supplier | undefined;
  /** It is only offered no more. */
  'supplier:delete': (id: number) => { success: true };
  /** Who sells a product: the preferred one first, the others by name. */
  'supplier:ofProduct': (productId: number) => (ProductSupplier & { supplier: Supplier })[];
  /** Makes or changes the link; what `data` doesn't name stays. `{ isPreferred: true }` alone marks it. */
  'supplier:linkProduct': (link: { supplierId: number; productId: number; data?: ProductLink }) => { success: true };
  'supplier:unlinkProduct': (link: { supplierId: number; productId: number }) => { success: true };
  'supplier:search': (search: string) => SupplierPage;
}

export interface SupplierEvents {
  'supplier:updated': null;
}
