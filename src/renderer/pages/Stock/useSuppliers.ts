import { useRequest } from '@renderer/lib';
import type { Option } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Supplier } from '@shared/types/records';

/** How many suppliers are loaded at most. No restaurant has that many, so the list is always complete. */
const ALL = 1000;

/** Loads the active suppliers, for fields where staff choose one. */
export const useSuppliers = () =>
  useRequest(IpcChannel.SUPPLIER_LIST, [{ limit: ALL }], { reloadOn: ['supplier:updated'] });

export const supplierOption = ({ id, name, tradeName }: Supplier): Option<number> => ({
  value: id,
  label: `${name} (${tradeName || 'Fornecedor'})`,
});
