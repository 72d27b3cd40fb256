import type { NewSupplier, ProductLink, SupplierChange, SupplierFilters } from '../schemas/purchasing';
import type { Product, ProductSupplier, PurchaseOrder, Supplier } from '../types/records';

export interface SupplierPage {
  /** The suppliers of this page, sorted by name. */
  suppliers: (Supplier & { productCount: number })[];
  /** The number of suppliers on all pages together. */
  total: number;
  page: number;
  limit: number;
}

export interface SupplierDetails extends Supplier {
  products: (ProductSupplier & { product: Product })[];
  /** The 10 newest purchases. */
  purchases: PurchaseOrder[];
}

/** If one of these requests fails, it throws an error with a message for the user. */
export interface SupplierChannels {
  /** Without filters, returns the first 50 active suppliers. */
  'supplier:list': (filters?: SupplierFilters) => SupplierPage;
  'supplier:get': (id: number) => SupplierDetails;
  'supplier:create': (supplier: NewSupplier) => Supplier;
  'supplier:update': (change: { id: number; data: SupplierChange }) => Supplier | undefined;
  /** Sets the supplier inactive. The row stays, because purchases refer to it. */
  'supplier:delete': (id: number) => { success: true };
  /** Lists the suppliers of a product: the preferred one first, the others by name. */
  'supplier:ofProduct': (productId: number) => (ProductSupplier & { supplier: Supplier })[];
  /** Adds a product to a supplier, or changes details such as its price. Missing fields stay as they are. */
  'supplier:linkProduct': (link: { supplierId: number; productId: number; data?: ProductLink }) => { success: true };
  'supplier:unlinkProduct': (link: { supplierId: number; productId: number }) => { success: true };
  'supplier:search': (search: string) => SupplierPage;
}

export interface SupplierEvents {
  'supplier:updated': null;
}
