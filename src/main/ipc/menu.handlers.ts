/*
 * Connects the menu channels to the services for categories, products, option groups, imports and
 * generated images. Failures reach the screen in two ways: handlers with `attempt` answer
 * `success: false`, while the bare ones and those with `done` let the error reject the request. A
 * screen must be ready for the way its channel uses, so moving a handler from one to the other
 * changes what its senders see.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { menuImportService } from '../services/ai/menu-import.service';
import { productImageService } from '../services/ai/product-image.service';
import { digitalMenuSyncService } from '../services/digital-menu-sync.service';
import { menuService } from '../services/menu.service';
import { optionGroups } from '../services/menu/option-groups';
import { attempt, done } from './attempt';
import { nameOf } from './caller';
import { handle } from './register';

export function registerMenuHandlers(): void {
  // The await inside the callback matters: it puts the finished list into `items`, and it keeps a
  // failed analysis within reach of `attempt`.
  handle(IpcChannel.MENU_IMPORT_FROM_IMAGE, (_event, { images }) =>
    attempt('Menu', 'Falha ao importar cardápio de imagens', async () => ({
      items: await menuImportService.analyzeImages(images),
    })),
  );
  handle(IpcChannel.MENU_IMPORT_SAVE, (_event, request) =>
    attempt('Menu', 'Falha ao salvar itens importados', () => menuService.importSave(request)),
  );

  handle(IpcChannel.MENU_GET_CATEGORIES, () => menuService.getCategories(), 'staff');
  // The service's result is returned as it is, without a `success` field, and an error rejects the
  // request.
  handle(IpcChannel.MENU_CREATE_CATEGORY, (_event, category) => menuService.createCategory(category));
  handle(IpcChannel.MENU_UPDATE_CATEGORY, (_event, change) => menuService.updateCategory(change));
  handle(IpcChannel.MENU_DELETE_CATEGORY, (_event, id) =>
    attempt('Menu', 'Falha ao deletar categoria', () => menuService.deleteCategory(id)),
  );
  // `done` answers `{ success: true }` when the call succeeds, whatever the call itself returned.
  handle(IpcChannel.MENU_REORDER_CATEGORIES, (_event, order) => done(() => menuService.reorderCategories(order)));

  handle(IpcChannel.MENU_GET_PRODUCTS, (_event, categoryId) => menuService.getProducts(categoryId), 'staff');
  handle(IpcChannel.MENU_GET_PRODUCT, (_event, id) => menuService.getProduct(id), 'staff');
  handle(IpcChannel.MENU_CREATE_PRODUCT, (_event, product) => menuService.createProduct(product));
  // The name of the caller is looked up first and handed to the service with the change. It comes
  // from the caller and not from the request, so the sender doesn't supply it as an argument.
  handle(IpcChannel.MENU_UPDATE_PRODUCT, async (caller, change, only) =>
    menuService.updateProduct(change, await nameOf(caller), only),
  );
  handle(IpcChannel.MENU_DELETE_PRODUCT, (_event, id) =>
    attempt('Menu', 'Falha ao deletar produto', () => menuService.deleteProduct(id)),
  );
  // Among the requests that change the menu, this is the one open to all staff. The others marked
  // `'staff'` just read categories and products.
  handle(
    IpcChannel.MENU_TOGGLE_PRODUCT_AVAILABILITY,
    (_event, change) => menuService.toggleProductAvailability(change),
    'staff',
  );
  handle(IpcChannel.MENU_REORDER_PRODUCTS, (_event, order) => done(() => menuService.reorderProducts(order)));
  handle(IpcChannel.MENU_BATCH_QUICK_UPDATE, (_event, changes) =>
    attempt('Menu', 'Erro ao atualizar produtos em lote', () => menuService.batchQuickUpdate(changes)),
  );

  handle(IpcChannel.MENU_CREATE_EXTRA_GROUP, (_event, group) => optionGroups.createGroup(group));
  handle(IpcChannel.MENU_UPDATE_EXTRA_GROUP, (_event, change) => optionGroups.updateGroup(change));
  // Deleting a group that doesn't exist also answers `{ success: true }`.
  handle(IpcChannel.MENU_DELETE_EXTRA_GROUP, (_event, id) => done(() => optionGroups.deleteGroup(id)));
  handle(IpcChannel.MENU_CREATE_EXTRA_ITEM, (_event, item) => optionGroups.createItem(item));
  handle(IpcChannel.MENU_UPDATE_EXTRA_ITEM, (_event, change) => optionGroups.updateItem(change));
  handle(IpcChannel.MENU_DELETE_ITEM, (_event, id) => done(() => optionGroups.deleteItem(id)));

  handle(IpcChannel.MENU_IMPORT_CATALOG, (_event, json) =>
    attempt('Menu', 'Falha ao importar catálogo', () => menuService.importCatalog(json)),
  );
  handle(IpcChannel.MENU_EXPORT_CATALOG, () => menuService.exportCatalog());
  handle('menu:syncOnline', () =>
    attempt('Menu', 'Erro ao sincronizar catálogo online', () => digitalMenuSyncService.syncCatalogImmediately()),
  );
  // As with the image import, the path must be awaited inside the callback, or the answer would
  // hold a promise and a failure would escape `attempt`.
  handle(IpcChannel.MENU_GENERATE_PRODUCT_IMAGE, (_event, subject) =>
    attempt('Menu', 'Falha ao gerar imagem com IA', async () => ({
      imagePath: await productImageService.generate(subject),
    })),
  );
}
