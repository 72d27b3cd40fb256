import { afterCommit, db } from '@main/db';
import { byName, mentions } from '@main/db/conditions';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { SupplierDetails, SupplierPage } from '@shared/channels/supplier';
import { products, productSuppliers, purchaseOrders, suppliers } from '@shared/db/schema';
import {
  type NewSupplier,
  type SupplierChange,
  supplierChange,
  supplierColumns,
  type SupplierFilters,
  supplierFilters,
} from '@shared/schemas/purchasing';
import type { Supplier } from '@shared/types/records';
import { and, asc, count, desc, eq, getTableColumns, isNotNull, or } from 'drizzle-orm';

import { linkProduct, suppliersOf, unlinkProduct } from './purchasing/product-links';

const SHOWN_PURCHASES = 10;

export class SupplierService {
  readonly ofProduct = suppliersOf;
  readonly linkProduct = linkProduct;
  readonly unlinkProduct = unlinkProduct;

  list(filters?: SupplierFilters): SupplierPage {
    const { search = '', activeOnly, page, limit } = readInput(supplierFilters, filters);
    const { name, tradeName, cnpj } = suppliers;
    const isListed = and(
      activeOnly ? eq(suppliers.active, true) : undefined,
      search ? or(...[name, tradeName, cnpj].map((column) => mentions(column, search))) : undefined,
    );
    return {
      suppliers: db
        .select({
          ...getTableColumns(suppliers),
          productCount: db.$count(productSuppliers, eq(productSuppliers.supplierId, suppliers.id)),
        })
        .from(suppliers)
        .where(isListed)
        .orderBy(byName(name), asc(suppliers.id))
        .limit(limit)
        .offset((page - 1) * limit)
        .all(),
      total: db.select({ total: count() }).from(suppliers).where(isListed).get()!.total,
      page,
      limit,
    };
  }

  get(id: number): SupplierDetails {
    const supplier = db.select().from(suppliers).where(eq(suppliers.id, id)).get();
    if (!supplier) throw new Refusal('Fornecedor não encontrado');
    return {
      ...supplier,
      products: db
        .select({ ...getTableColumns(productSuppliers), product: products })
        .from(productSuppliers)
        .innerJoin(products, eq(products.id, productSuppliers.productId))
        .where(eq(productSuppliers.supplierId, id))
        .orderBy(asc(productSuppliers.id))
        .all(),
      purchases: db
        .select()
        .from(purchaseOrders)
        .where(eq(purchaseOrders.supplierId, id))
        .orderBy(desc(purchaseOrders.id))
        .limit(SHOWN_PURCHASES)
        .all(),
    };
  }

  /** Finds a supplier by CNPJ or CPF, typed with or without dots and dashes. Deactivated suppliers are found, too. */
  findByTaxNumber(number: string): Supplier | undefined {
    const wanted = plainTaxNumber(number);
    if (!wanted) return undefined;
    const candidates = db.select().from(suppliers).where(isNotNull(suppliers.cnpj)).orderBy(asc(suppliers.id)).all();
    return candidates.find(({ cnpj }) => plainTaxNumber(cnpj!) === wanted);
  }

  create(supplier: NewSupplier): Supplier {
    return announceChange(db.insert(suppliers).values(readInput(supplierColumns, supplier)).returning().get());
  }

  update(id: number, change: SupplierChange): Supplier | undefined {
    const changed = db
      .update(suppliers)
      .set({ ...readInput(supplierChange, change), updatedAt: new Date().toISOString() })
      .where(eq(suppliers.id, id))
      .returning()
      .get();
    return announceChange(changed);
  }

  /** Only deactivates the supplier, because purchases and stock movements may still refer to it. */
  delete(id: number): void {
    this.update(id, { active: false });
  }
}

function announceChange<Written>(supplier: Written): Written {
  afterCommit(() => announce('supplier:updated', null));
  return supplier;
}

/** Returns only the digits and letters of a CNPJ or CPF, with the letters in capitals. Newer CNPJs contain letters. */
const plainTaxNumber = (number: string): string => number.replace(/[^\da-z]/gi, '').toUpperCase();

export const supplierService = new SupplierService();
