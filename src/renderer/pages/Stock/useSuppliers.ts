import { useRequest } from '@renderer/lib';
import type { Option } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Supplier } from '@shared/types/records';

/**
 * The list must hold every supplier, or else the missing ones couldn't be chosen. No restaurant has more than these.
 */
const ALL = 1000;

/** Loads the active suppliers, for fields where staff choose one. */
export const useSuppliers = () =>
  useRequest(IpcChannel.SUPPLIER_LIST, [{ limit: ALL }], { reloadOn: ['supplier:updated'] });

export const supplierOption = ({ id, name, tradeName }: Supplier): Option<number> => ({
  value: id,
  label: `${name} (${tradeName || 'Fornecedor'})`,
});
