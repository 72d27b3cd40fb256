/*
 * Lists the suppliers linked to a product and lets staff link another or switch the preferred one.
 * Each action is saved at once through the shared `link` function, which then loads the list
 * again, so the rows show stored data rather than local edits. Local state holds only the supplier
 * and cost being entered for the next link.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Combobox, Dialog, Field, MoneyInput, Switch, toast } from '@renderer/ui';
import type { ProductLink } from '@shared/schemas/purchasing';
import { IpcChannel } from '@shared/types/ipc.types';
import { Link } from 'lucide-react';
import { useState } from 'react';

import { formatUnitCost } from '../unit-cost';
import { supplierOption, useSuppliers } from '../useSuppliers';

interface ProductSuppliersModalProps {
  productId: number;
  productName: string;
  onClose: () => void;
  /** Called after any change to the product's suppliers, so that the caller can load the preferred supplier again. */
  onChange?: () => unknown;
}

/** Edits the suppliers of a product, and which of them is preferred for new orders. */
export function ProductSuppliersModal({ productId, productName, onClose, onChange }: ProductSuppliersModalProps) {
  const { invoke } = useIpc();
  const links = useRequest(IpcChannel.SUPPLIER_OF_PRODUCT, [productId]);
  // Empty until the suppliers have loaded, so the combobox simply has no options at first.
  const suppliers = useSuppliers().data?.suppliers ?? [];
  const [supplierId, setSupplierId] = useState<number | null>(null);
  const [unitCost, setUnitCost] = useState(0);
  // Used twice: to leave linked suppliers out of the combobox, and to tell whether a new link is
  // the product's first.
  const linkedIds = new Set(links.data?.map((link) => link.supplierId));

  // Serves both the form and the switches. A switch sends only `isPreferred`, with no cost, so the
  // row's cost isn't part of that request.
  async function link(id: number, data: ProductLink): Promise<boolean> {
    const request = invoke(IpcChannel.SUPPLIER_LINK_PRODUCT, { productId, supplierId: id, data });
    const done = await orToast(request, 'Erro ao salvar fornecedor do produto');
    // Runs after a failure too, so that the switches show what is really stored. Both reloads
    // start together, and the function waits for both before it reports the result.
    await Promise.all([links.reload(), onChange?.()]);
    return Boolean(done);
  }

  async function add() {
    if (supplierId === null) return toast.invalid('Selecione um fornecedor.');
    // The first supplier of a product becomes its preferred one: with no links yet `isPreferred`
    // is true, with two it is false. If the request fails, the function returns before the reset,
    // so staff can try again without entering the data anew.
    if (!(await link(supplierId, { unitCost, isPreferred: linkedIds.size === 0 }))) return;
    // The supplier just linked is no longer among the options, so the selection must be cleared
    // along with its cost.
    setSupplierId(null);
    setUnitCost(0);
  }

  // The footer has only a close button because there is nothing left to save: every change was
  // already sent when it was made.
  return (
    <Dialog
      title={`Fornecedores de ${productName}`}
      description="A Reposição Inteligente cria os pedidos de compra para o fornecedor preferencial."
      onClose={onClose}
      footer={<Button onClick={onClose}>Fechar</Button>}
    >
      <LoadedWithWarning request={links} failure="Erro ao carregar fornecedores">
        {(listed) =>
          listed.length === 0 ? (
            <p className="text-muted py-6 text-center">Nenhum fornecedor vende este produto ainda.</p>
          ) : (
            <ul className="border-line divide-line divide-y rounded-lg border">
              {listed.map(({ id, supplier, supplierProductCode, unitCost: cost, isPreferred }) => (
                <li key={id} className="flex min-h-16 items-center gap-4 px-4 py-2">
                  <div className="min-w-0 flex-1">
                    <p className="truncate font-semibold">{supplier.name}</p>
                    <p className="text-muted text-sm">
                      Cod: {supplierProductCode || 'N/A'} · {formatUnitCost(cost)}
                    </p>
                  </div>
                  <span className="flex items-center gap-2 text-sm font-semibold">
                    Preferencial
                    <Switch
                      label={`${supplier.name} é o preferencial`}
                      checked={isPreferred}
                      onChange={(on) => void link(supplier.id, { isPreferred: on })}
                    />
                  </span>
                </li>
              ))}
            </ul>
          )
        }
      </LoadedWithWarning>
      <div className="mt-5 grid grid-cols-[1fr_auto] items-end gap-3">
        <Field label="Vincular outro fornecedor" className="col-span-2">
          <Combobox
            placeholder="Selecione um fornecedor..."
            options={suppliers.filter(({ id }) => !linkedIds.has(id)).map(supplierOption)}
            value={supplierId}
            onChange={setSupplierId}
          />
        </Field>
        <Field label="Custo Unitário">
          <MoneyInput value={unitCost} onChange={setUnitCost} />
        </Field>
        <Button icon={Link} onClick={add}>
          Vincular
        </Button>
      </div>
    </Dialog>
  );
}
