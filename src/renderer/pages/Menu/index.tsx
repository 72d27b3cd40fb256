/*
 * Draws the menu page: the categories, the products of the selected one, and the dialogs above
 * them. Hooks supply the data, the actions, the quick edits, the selection and the image
 * generation, while the page keeps the search, the open dialog and the busy state and connects
 * them all. The search narrows the products first, and the table, the selection and the image
 * generation work on that narrowed list. Actions report whether they succeeded, and the page
 * closes a dialog or changes the selection only after a success.
 */
import { useSupportModeStore } from '@renderer/lib';
import { useLinkedQuery } from '@renderer/lib/useLinkedQuery';
import {
  Button,
  Drawer,
  EmptyState,
  IconButton,
  Loaded,
  PageHeader,
  SearchInput,
  SkeletonRows,
  toast,
} from '@renderer/ui';
import type { ProductDetails } from '@shared/channels/menu';
import { mentions } from '@shared/utils/search';
import { ChevronDown, Link, Plus, ScanText, UtensilsCrossed } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';

import { MenuImportModal } from '../../components/Menu/MenuImportModal';
import { FIRST_ADJUSTMENT } from './bulk-prices';
import { BulkPriceAdjustDialog } from './components/BulkPriceAdjustDialog';
import { CategoryBar } from './components/CategoryBar';
import { CategoryList } from './components/CategoryList';
import { CategoryModal } from './components/CategoryModal';
import { ImageProgress } from './components/ImageProgress';
import { MoveProductsDialog } from './components/MoveProductsDialog';
import { ProductModal } from './components/ProductModal';
import { ProductTable } from './components/ProductTable';
import { moveTo } from './components/SortableList';
import { copyMenuLink } from './copy-menu-link';
import { useQuickEditStore } from './quick-edits';
import { useCategoryActions } from './useCategoryActions';
import { useImageBatch } from './useImageBatch';
import { useMenu } from './useMenu';
import { useProductActions } from './useProductActions';
import { useQuickEdits } from './useQuickEdits';
import { useSelection } from './useSelection';

/**
 * One state value describes whichever dialog is open, so opening one replaces another and two
 * can't be open at once. A 'product' without a product means that a new one is being created. The
 * scope of 'prices' decides which products the adjustment covers.
 */
type OpenDialog =
  | { name: 'categories' | 'category' | 'import' | 'move' }
  | { name: 'product'; product?: ProductDetails }
  | { name: 'prices'; scope: 'category' | 'selection' };

/**
 * Grey rows while products load. They appear only after 300 ms, so that they don't flash when products load quickly.
 */
const lateSkeleton = (
  <div className="transition-opacity delay-300 starting:opacity-0">
    <SkeletonRows />
  </div>
);

export default function MenuPage() {
  const menu = useMenu();
  const { categories, selectedCategory, products, reload } = menu;
  const categoryActions = useCategoryActions(menu);
  const productActions = useProductActions(reload);
  const quickEditing = useQuickEdits(reload);
  const { isQuickEditMode } = quickEditing;
  // Selects just the action from the store, so this subscription doesn't draw the page again
  // whenever an unsaved edit changes.
  const moveProducts = useQuickEditStore((edits) => edits.moveProducts);
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const closeDialog = () => setDialog(null);
  // Kept here rather than in the dialog, which is removed when it closes. The chosen settings are
  // thus still there when it opens again.
  const [adjustment, setAdjustment] = useState(FIRST_ADJUSTMENT);
  const [busy, setBusy] = useState(false);
  const [search, setSearch] = useState('');
  // Show the product that staff chose in the program's global search. Its name and category are in the page's URL.
  useLinkedQuery((query) => {
    // Other visits to the page have no product in the query and must leave the category and the
    // search as they are.
    if (!query.has('product')) return;
    menu.selectCategory(Number(query.get('category')));
    setSearch(query.get('product')!);
  });
  // A product is listed if its name or its description matches. The memo keeps the same array
  // until the products or the search change, so other state changes, such as opening a dialog,
  // don't filter again.
  const listedProducts = useMemo(
    () => products.filter(({ name, description }) => mentions(name, search) || mentions(description, search)),
    [products, search],
  );
  // Gets the filtered list, so the selection can tell which of its products are listed at the
  // moment. Its ids may include others that the search hides.
  const selection = useSelection(listedProducts);
  const images = useImageBatch(listedProducts, selection);
  // The effect does nothing when the page opens. It only returns a cleanup, which turns support
  // mode off when staff leave the page. Reading the store through getState avoids a subscription.
  useEffect(() => () => useSupportModeStore.getState().disableSupportMode(), []);

  // Takes a promise that is already running, passes its result on and marks the page as busy until
  // it settles. The finally block also clears the mark when the promise rejects, as the buttons
  // would otherwise stay busy.
  async function whileBusy<Result>(action: Promise<Result>): Promise<Result> {
    setBusy(true);
    try {
      return await action;
    } finally {
      setBusy(false);
    }
  }

  // Counts the requests to open a product. It is a ref because the code after the await must see
  // the newest number, not the one from its own render, and because counting needn't draw the page
  // again.
  const lastAsked = useRef(0);
  async function openProduct(id: number) {
    // If product A gets turn 1 and product B turn 2, A's late answer finds 2 in the ref and is
    // dropped. A read that gives no product opens nothing.
    const turn = ++lastAsked.current;
    const product = await productActions.read(id);
    // If staff press two products quickly, only the second one opens. A dialog that is open already stays open.
    if (product && turn === lastAsked.current) setDialog((open) => open ?? { name: 'product', product });
  }

  function addProduct() {
    // Only a loaded, empty list leads to the category dialog. While the categories load or after a
    // failed request, data is undefined, which isn't 0, so the product dialog opens.
    if (menu.categoriesRequest.data?.length !== 0) return setDialog({ name: 'product' });
    toast.info('Crie primeiro a categoria do produto.');
    setDialog({ name: 'category' });
  }

  // Built once and shown in two places: the side column on wide screens and the drawer on narrow
  // ones.
  const categoryList = (
    <Loaded request={menu.categoriesRequest}>
      {() => (
        <CategoryList
          categories={categories}
          selectedId={selectedCategory?.id}
          isQuickEditMode={isQuickEditMode}
          onSelect={(id) => {
            menu.selectCategory(id);
            // A choice in the drawer closes it, so that the products become visible. In the side
            // column no drawer is open and nothing needs closing.
            if (dialog?.name === 'categories') closeDialog();
          }}
          onRename={categoryActions.rename}
          onDelete={categoryActions.remove}
        />
      )}
    </Loaded>
  );

  // Is falsy when no product is listed or no category is selected, and the empty state below then
  // takes its place. Dragging passes the unfiltered products to moveTo, so the stored order also
  // covers those that the search hides. With the filtered list, hidden products would be missing
  // from the order and sorted to the end.
  const productTable = listedProducts.length > 0 && selectedCategory && (
    <ProductTable
      // This key makes React create a new table for each category, so that the list starts at the top.
      key={selectedCategory.id}
      products={listedProducts}
      isQuickEditMode={isQuickEditMode}
      selectedIds={selection.idSet}
      onToggleSelect={selection.toggle}
      onSelectAll={selection.toggleAll}
      onMove={(id, targetId) => moveProducts(selectedCategory.id, moveTo(products, id, targetId))}
      onEdit={openProduct}
      onDelete={async (product) => {
        // A deleted product must leave the selection, or its id would be sent with the next action
        // on the selected products. If the removal doesn't happen, it stays selected.
        if (await productActions.remove(product)) selection.forget([product.id]);
      }}
      onChangeImage={productActions.changeImage}
    />
  );

  // Below the lg width the side column is hidden and a button opens the same categories in a
  // drawer.
  return (
    <div className="flex min-h-full flex-col lg:h-full">
      <PageHeader
        title="Cardápio"
        actions={
          <>
            <SearchInput label="Buscar produtos..." value={search} onChange={setSearch} className="sm:w-72" />
            <Button icon={ScanText} className="max-sm:flex-1 max-sm:px-2" onClick={() => setDialog({ name: 'import' })}>
              Importar com IA
            </Button>
            <Button icon={Link} className="max-sm:flex-1 max-sm:px-2" onClick={copyMenuLink}>
              Copiar Link
            </Button>
            <Button variant="primary" icon={Plus} className="max-sm:w-full" onClick={addProduct}>
              Novo Produto
            </Button>
          </>
        }
      />
      <div className="flex min-h-0 flex-1 gap-4">
        <section
          aria-label="Categorias"
          className="border-line bg-surface flex w-64 shrink-0 flex-col overflow-hidden rounded-lg border max-lg:hidden"
        >
          <header className="border-line flex items-center justify-between border-b py-2 pr-2 pl-4">
            <h2 className="text-lg font-bold">Categorias</h2>
            <IconButton
              icon={Plus}
              label="Nova Categoria"
              variant="primary"
              className="rounded-full"
              onClick={() => setDialog({ name: 'category' })}
            />
          </header>
          <div className="relative min-h-0 flex-1 overflow-y-auto p-2">{categoryList}</div>
        </section>

        <div className="flex min-w-0 flex-1 flex-col gap-3">
          <Button icon={ChevronDown} fullWidth className="lg:hidden" onClick={() => setDialog({ name: 'categories' })}>
            Categorias
          </Button>
          {selectedCategory ? (
            <>
              <CategoryBar
                category={selectedCategory}
                selectedCount={selection.ids.length}
                quickEditing={quickEditing}
                busy={busy}
                onSetActive={(active) => whileBusy(categoryActions.setActive(selectedCategory, active))}
                onSetAvailable={async (available) => {
                  // Deselects only the products that were sent. Staff may select more while the request runs, and these
                  // must stay selected.
                  const { ids } = selection;
                  if (await whileBusy(productActions.setAvailable(ids, available))) selection.forget(ids);
                }}
                onAdjustPrices={(scope) => {
                  // Prices are adjusted on listed products only. With three products selected and
                  // all of them hidden by the search, there would be nothing to adjust, so a
                  // notice appears instead of an empty dialog.
                  if (scope === 'selection' && selection.listedProducts.length === 0) {
                    return toast.info('Nenhum dos produtos selecionados está na lista.');
                  }
                  // Keeps the other settings of the last adjustment but clears its value, so the
                  // amount has to be entered again each time.
                  setAdjustment({ ...adjustment, value: null });
                  setDialog({ name: 'prices', scope });
                }}
                onMove={() => setDialog({ name: 'move' })}
                onClearSelection={selection.clear}
                onGenerateImages={listedProducts.length > 0 ? images.generate : undefined}
              />
              <Loaded request={menu.productsRequest} skeleton={lateSkeleton}>
                {() =>
                  productTable || (
                    <EmptyState
                      icon={UtensilsCrossed}
                      title="Nenhum produto cadastrado nesta categoria"
                      description={'Clique em "Novo Produto" acima para começar a adicionar itens a esta categoria.'}
                      action={
                        search && <Button onClick={() => setSearch('')}>{`Limpar a busca por "${search}"`}</Button>
                      }
                    />
                  )
                }
              </Loaded>
            </>
          ) : (
            menu.categoriesRequest.data && (
              <EmptyState
                icon={UtensilsCrossed}
                title="Selecione uma categoria para ver os produtos"
                {...(categories.length === 0 && {
                  description:
                    'Ainda não há nenhuma. Crie a primeira, como "Pizzas" ou "Bebidas", e depois os produtos dela.',
                  action: (
                    <Button icon={Plus} onClick={() => setDialog({ name: 'category' })}>
                      Criar Categoria
                    </Button>
                  ),
                })}
              />
            )
          )}
        </div>
      </div>

      {dialog?.name === 'categories' && (
        <Drawer
          title="Categorias"
          onClose={closeDialog}
          footer={
            <Button icon={Plus} variant="primary" onClick={() => setDialog({ name: 'category' })}>
              Nova Categoria
            </Button>
          }
        >
          {categoryList}
        </Drawer>
      )}
      <CategoryModal
        isOpen={dialog?.name === 'category'}
        onClose={closeDialog}
        onSave={async (category) => {
          // If creating fails, the dialog stays open with what staff have entered.
          if (await categoryActions.create(category)) closeDialog();
        }}
      />
      <ProductModal
        isOpen={dialog?.name === 'product'}
        product={dialog?.name === 'product' ? dialog.product : undefined}
        categories={categories}
        defaultCategoryId={selectedCategory?.id}
        onClose={closeDialog}
        onSave={async (values, changes) => {
          // The id comes from the dialog state. It is undefined for a new product, and this
          // decides between updating and creating.
          const id = dialog?.name === 'product' ? dialog.product?.id : undefined;
          // An update sends just the changed fields, so that others' changes to the same product
          // survive. A new product needs all its values.
          if (await (id ? productActions.update(id, changes) : productActions.create(values))) closeDialog();
        }}
      />
      <MenuImportModal isOpen={dialog?.name === 'import'} onClose={closeDialog} onImportSuccess={reload} />
      {dialog?.name === 'move' && (
        <MoveProductsDialog
          count={selection.ids.length}
          categories={categories}
          currentId={selectedCategory?.id}
          onClose={closeDialog}
          onMove={async (categoryId) => {
            // After a failure the dialog and the selection both stay, so staff can try again.
            // After a success the moved products no longer belong to this category, so the
            // selection is emptied.
            if (!(await whileBusy(productActions.move(selection.ids, categoryId)))) return;
            selection.clear();
            closeDialog();
          }}
        />
      )}
      {dialog?.name === 'prices' && selectedCategory && (
        <BulkPriceAdjustDialog
          products={dialog.scope === 'selection' ? selection.listedProducts : listedProducts}
          scope={
            dialog.scope === 'selection'
              ? { selectedCount: selection.listedProducts.length }
              : { categoryName: selectedCategory.name, isSearched: search !== '' }
          }
          adjustment={adjustment}
          onChange={setAdjustment}
          onClose={closeDialog}
          onApplied={() => {
            // An adjustment of the whole category didn't use the selection, so that selection is
            // left alone.
            if (dialog.scope === 'selection') selection.clear();
            closeDialog();
          }}
        />
      )}
      {images.progress && <ImageProgress {...images.progress} />}
    </div>
  );
}
