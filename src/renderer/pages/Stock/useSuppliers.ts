import { useRequest } from '@renderer/lib';
import type { Option } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Supplier } from '@shared/types/records';

/** More than any restaurant buys from: whoever isn't offered can't be chosen. */
const ALL = 1000;

/** The active suppliers, for a choice among them. */
export const useSuppliers = () =>
  useRequest(IpcChannel.SUPPLIER_LIST, [{ limit: ALL }], { reloadOn: ['supplier:updated'] });

export const supplierOption = ({ id, name, tradeName }: Supplier): Option<number> => ({
  value: id,
  label: `${name} (${tradeName || 'Fornecedor'})`,
});
