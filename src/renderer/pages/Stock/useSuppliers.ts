import { useRequest } from '@renderer/lib';
import type { Option } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Supplier } from '@shared/types/records';

/**
 * More suppliers than any restaurant has. The list must hold them all, or else staff couldn't choose the missing ones.
 */
const ALL = 1000;

/** Loads the active suppliers, for fields where staff choose one. */
export const useSuppliers = () =>
  useRequest(IpcChannel.SUPPLIER_LIST, [{ limit: ALL }], { reloadOn: ['supplier:updated'] });

export const supplierOption = ({ id, name, tradeName }: Supplier): Option<number> => ({
  value: id,
  label: `${name} (${tradeName || 'Fornecedor'})`,
});
