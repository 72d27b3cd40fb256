import type { Product } from '@shared/types/records';
import { create } from 'zustand';

/** Changed fields of a product. Only these fields can be edited directly in the product table. */
export type QuickEdit = Partial<
  Pick<
    Product,
    | 'name'
    | 'description'
    | 'price'
    | 'ifoodPrice'
    | 'ninefoodPrice'
    | 'available'
    | 'integrationsAvailable'
    | 'imagePath'
  >
>;

export interface QuickEdits {
  /** The unsaved changes to products of all categories, by product id. */
  pendingChanges: ReadonlyMap<number, QuickEdit>;
  /** The ids of all categories in the order that staff have dragged them to. Null if nobody changed the order. */
  categoryOrder: readonly number[] | null;
  /** For each category id, the ids of its products in the order that staff have dragged them to. */
  productOrders: ReadonlyMap<number, readonly number[]>;
}

const NOTHING: QuickEdits = { pendingChanges: new Map(), categoryOrder: null, productOrders: new Map() };

interface QuickEditStore extends QuickEdits {
  setProductField: <Field extends keyof QuickEdit>(id: number, field: Field, value: QuickEdit[Field]) => void;
  editProducts: (edits: Iterable<readonly [id: number, edit: QuickEdit]>) => void;
  moveCategories: (order: readonly number[]) => void;
  moveProducts: (categoryId: number, order: readonly number[]) => void;
  /** Forgets the unsaved changes to some fields of a product, because staff have just saved them in its dialog. */
  dropFields: (id: number, savedFields: object) => void;
  forgetProduct: (id: number) => void;
  discard: () => void;
  /** Forgets the changes that were just saved. Changes that staff made while the save was running stay. */
  forgetSaved: (saved: QuickEdits) => void;
}

/**
 * The menu page's unsaved changes. They are kept when staff open another page, so that none is lost.
 */
export const useQuickEditStore = create<QuickEditStore>()((set, get) => ({
  ...NOTHING,

  setProductField: (id, field, value) => get().editProducts([[id, { [field]: value }]]),
  editProducts(edits) {
    const pendingChanges = new Map(get().pendingChanges);
    for (const [id, edit] of edits) pendingChanges.set(id, { ...pendingChanges.get(id), ...edit });
    set({ pendingChanges });
  },
  moveCategories: (categoryOrder) => set({ categoryOrder }),
  moveProducts: (categoryId, order) =>
    set(({ productOrders }) => ({ productOrders: new Map(productOrders).set(categoryId, order) })),
  dropFields: (id, savedFields) =>
    set(({ pendingChanges }) => ({
      pendingChanges: keepFields(pendingChanges, (each, field) => each !== id || !(field in savedFields)),
    })),
  forgetProduct: (id) =>
    set(({ pendingChanges }) => ({ pendingChanges: new Map([...pendingChanges].filter(([each]) => each !== id)) })),
  discard: () => set(NOTHING),
  forgetSaved: (saved) => set((present) => withoutSaved(present, saved)),
}));

export const hasEdits = ({ pendingChanges, categoryOrder, productOrders }: QuickEdits): boolean =>
  pendingChanges.size > 0 || categoryOrder !== null || productOrders.size > 0;

function withoutSaved(present: QuickEdits, saved: QuickEdits): QuickEdits {
  return {
    pendingChanges: keepFields(
      present.pendingChanges,
      (id, field, value) => saved.pendingChanges.get(id)?.[field] !== value,
    ),
    categoryOrder: present.categoryOrder === saved.categoryOrder ? null : present.categoryOrder,
    productOrders: new Map(
      [...present.productOrders].filter(([categoryId, order]) => order !== saved.productOrders.get(categoryId)),
    ),
  };
}

function keepFields(
  pendingChanges: QuickEdits['pendingChanges'],
  isKept: (id: number, field: keyof QuickEdit, value: unknown) => boolean,
): QuickEdits['pendingChanges'] {
  const kept = [...pendingChanges].map(([id, edit]) => {
    const fields = Object.entries(edit).filter(([field, value]) => isKept(id, field as keyof QuickEdit, value));
    return [id, Object.fromEntries(fields) as QuickEdit] as const;
  });
  return new Map(kept.filter(([, edit]) => Object.keys(edit).length > 0));
}

/** Sorts rows by a list of their ids. Rows that aren't in the list, because they are newer, go to the end. */
export function inOrder<Row extends { id: number }>(rows: readonly Row[], order: readonly number[] | null | undefined) {
  if (!order) return rows;
  const places = new Map(order.map((id, place) => [id, place]));
  const placeOf = ({ id }: Row) => places.get(id) ?? order.length;
  return [...rows].sort((a, b) => placeOf(a) - placeOf(b));
}
