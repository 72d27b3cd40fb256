/*
 * Connects the supplier channels to `supplierService`, for the suppliers themselves and for their
 * links to products. All channels keep the default access, `managers`. Deleting, linking and
 * unlinking go through `done`; the others return what the service returns.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { supplierService } from '../services/supplier.service';
import { done } from './attempt';
import { handle } from './register';

export function registerSupplierHandlers(): void {
  handle(IpcChannel.SUPPLIER_LIST, (_event, filters) => supplierService.list(filters));
  // Search is the normal list with a single filter: 'abc' becomes `list({ search: 'abc' })`, so a
  // change to `list` affects both channels.
  handle(IpcChannel.SUPPLIER_SEARCH, (_event, search) => supplierService.list({ search }));
  handle(IpcChannel.SUPPLIER_GET, (_event, id) => supplierService.get(id));
  handle(IpcChannel.SUPPLIER_CREATE, (_event, supplier) => supplierService.create(supplier));
  handle(IpcChannel.SUPPLIER_UPDATE, (_event, { id, data }) => supplierService.update(id, data));
  handle(IpcChannel.SUPPLIER_DELETE, (_event, id) => done(() => supplierService.delete(id)));
  handle(IpcChannel.SUPPLIER_OF_PRODUCT, (_event, productId) => supplierService.ofProduct(productId));
  handle(IpcChannel.SUPPLIER_LINK_PRODUCT, (_event, link) => done(() => supplierService.linkProduct(link)));
  handle(IpcChannel.SUPPLIER_UNLINK_PRODUCT, (_event, link) => done(() => supplierService.unlinkProduct(link)));
}
