/*
 * Turns an invoice file into a purchase order in two steps. First, `readFile` decodes the chosen
 * or dropped XML, has it parsed over IPC and stores the invoice with a starting decision for its
 * lines. Then staff adjust the decisions, and `createOrder` sends them back along with the
 * invoice. `invoice` decides which step is shown: without one, the dialog asks for a file.
 */
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Dialog, Notice, Spinner, toast, usePending } from '@renderer/ui';
import type { ParsedNFe } from '@shared/channels/purchase';
import { IpcChannel } from '@shared/types/ipc.types';
import type { PurchaseOrder } from '@shared/types/records';
import { Info } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';

import { type Decision, isIgnored, startingDecisions } from '../invoice-decisions';
import { DropZone } from './DropZone';
import { InvoiceItem } from './InvoiceItem';
import { InvoiceSummary } from './InvoiceSummary';

interface ImportNFeModalProps {
  /** The file that staff dropped on the page. Without it, the dialog asks for a file. */
  file?: File;
  onClose: () => void;
  /**
   * Called with the new order, after `onClose`.
   */
  onSuccess: (order: PurchaseOrder) => unknown;
}

/** Makes a purchase order from a supplier's electronic invoice. */
export function ImportNFeModal({ file, onClose, onSuccess }: ImportNFeModalProps) {
  const { invoke } = useIpc();
  // Empty until the products are loaded, and the dialog can already be used then.
  const products = useRequest(IpcChannel.STOCK_GET_PRODUCTS, []).data ?? [];
  const { data: categories = [], loading: isWaiting } = useRequest(IpcChannel.MENU_GET_CATEGORIES, []);
  const [invoice, setInvoice] = useState<ParsedNFe | null>(null);
  // Belongs to `invoice.items` by position: the decision at index 2 is for the third line. Both
  // states must therefore be replaced together, and the list must never be sorted or filtered.
  const [decisions, setDecisions] = useState<Decision[]>([]);
  const [reading, read] = usePending(readFile);
  const [submitting, submit] = usePending(createOrder);

  // Reads a dropped file without another click. The effect runs again whenever one of its
  // dependencies changes, so it counts on `read` staying the same function between renders.
  useEffect(() => {
    // Wait for the categories, because new products are put into the first one by default.
    if (file && !isWaiting) read(file);
  }, [file, isWaiting, read]);

  async function readFile(chosen: File) {
    // The file field's `accept` doesn't apply to dropped files, so the name is checked here. Case
    // doesn't matter: "NOTA.XML" passes, "nota.pdf" doesn't.
    if (!/\.xml$/i.test(chosen.name)) return toast.invalid('Por favor, selecione um arquivo XML de NF-e válido.');
    // Reading the file and parsing it form one promise, so a failure in either ends in the same
    // error message.
    const request = readText(chosen).then((xmlString) => invoke(IpcChannel.PURCHASE_IMPORT_NFE, { xmlString }));
    const parsed = await orToast(request, 'Erro ao ler XML');
    // After a failure, `invoice` is unchanged, so the dialog asks for a file again.
    if (!parsed) return;
    setInvoice(parsed);
    setDecisions(startingDecisions(parsed, categories));
    toast.success('Nota Fiscal carregada e interpretada!');
  }

  async function createOrder() {
    if (!invoice) return;
    // This is only a warning. The order is created all the same, and the ignored lines are sent
    // with the others.
    if (decisions.some(isIgnored)) {
      toast.warning('Alguns itens não estão vinculados ao estoque e serão ignorados na entrada física.');
    }
    // Adds each decision's position, which ties it to its line in the invoice that is sent along.
    const matches = decisions.map((decision, itemIndex) => ({ itemIndex, ...decision }));
    const request = invoke(IpcChannel.PURCHASE_CREATE_FROM_NFE, { parsedNFe: invoice, matches });
    const order = await orToast(request, 'Erro ao efetuar entrada da nota');
    // The dialog stays open with all decisions kept, so staff can try again.
    if (!order) return;
    toast.success('Entrada concluída e PO de importação gerado!', {
      description: 'O estoque muda quando o recebimento for confirmado.',
    });
    // Closes the dialog first, so that it doesn't stay on the screen while `onSuccess` is working.
    onClose();
    await onSuccess(order);
  }

  // Shows one of three views: the progress while a file is read, the loaded invoice, or the choice
  // of a file. "Voltar" clears the invoice and so leads to the choice, even if the dialog was
  // opened with a dropped file. The old decisions remain until the next file replaces them.
  return (
    <Dialog
      size="xl"
      title="Importar Nota Fiscal Eletrônica (NF-e XML)"
      onClose={onClose}
      busy={submitting}
      // Once an invoice is loaded, a stray click or Escape must not discard what staff chose for its lines.
      closeOnBackdrop={!invoice}
      closeOnEscape={!invoice}
      footer={
        invoice && (
          <>
            <p className="text-muted flex min-w-0 flex-1 basis-64 items-center gap-2 text-sm">
              <Info aria-hidden className="size-4 shrink-0" />
              Os novos produtos serão automaticamente cadastrados e os existentes terão seu custo médio atualizado.
            </p>
            <Button onClick={() => setInvoice(null)} disabled={submitting}>
              Voltar
            </Button>
            <Button variant="primary" onClick={submit} disabled={submitting}>
              {submitting ? 'Efetivando Nota...' : 'Efetivar Entrada e Criar Pedido'}
            </Button>
          </>
        )
      }
    >
      {reading ? (
        <div className="flex min-h-80 flex-col items-center justify-center gap-4">
          <Spinner className="text-brand size-10" />
          <output>Processando arquivo e analisando tributações...</output>
        </div>
      ) : invoice ? (
        <div className="space-y-5">
          <InvoiceSummary invoice={invoice} />
          {invoice.earlierOrderId && (
            <Notice>
              Esta nota já está no pedido #{invoice.earlierOrderId}. Abaixo estão os itens dela que ainda podem ser
              vinculados ao estoque.
            </Notice>
          )}
          <section>
            <h3 className="mb-3 text-lg font-bold">Vincular Itens da Nota Fiscal com Produtos do Estoque</h3>
            <ul className="space-y-3">
              {invoice.items.map((item, index) => (
                // Two lines of an invoice may be identical, so only the index is a unique key.
                // oxlint-disable-next-line react/no-array-index-key
                <li key={index}>
                  <InvoiceItem
                    item={item}
                    decision={decisions[index]!}
                    products={products}
                    categories={categories}
                    onDecide={(change) =>
                      setDecisions((last) =>
                        last.map((each, place) => (place === index ? { ...each, ...change } : each)),
                      )
                    }
                  />
                </li>
              ))}
            </ul>
          </section>
        </div>
      ) : (
        <FileChoice onChoose={read} />
      )}
    </Dialog>
  );
}

/**
 * Decodes the file as UTF-8 or, if that fails, as Windows-1252. Some suppliers' programs write Windows-1252, although
 * the file says that it is UTF-8.
 */
async function readText(file: File): Promise<string> {
  const bytes = await file.arrayBuffer();
  try {
    // `fatal` makes invalid bytes throw. Without it, they would silently become replacement
    // characters and the fallback would never run. In Windows-1252, "ção" is E7 E3 6F, which isn't
    // valid UTF-8.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // This decoder accepts any bytes, so it must come second. If it came first, a "ç" in UTF-8
    // would turn into "Ã§".
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

/**
 * Offers two ways to choose a file, by dropping it or with the button, and both end in `onChoose`.
 * The button stands in for the hidden file field, which it clicks through the ref.
 */
function FileChoice({ onChoose }: { onChoose: (file: File) => void }) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <DropZone
      title="Arraste seu arquivo XML da Nota Fiscal aqui"
      description="Carregue a nota de entrada emitida pelo seu fornecedor para dar entrada automatizada e calcular impostos (ICMS/IPI/PIS/COFINS)."
      onDrop={onChoose}
    >
      <Button variant="primary" onClick={() => input.current?.click()}>
        Selecionar XML do Computador
      </Button>
      <input
        ref={input}
        type="file"
        accept=".xml"
        hidden
        aria-label="Arquivo XML da nota"
        onChange={({ currentTarget }) => {
          // The list is empty if staff picked nothing. The file is taken out before the field is
          // cleared, and it stays readable afterwards.
          if (currentTarget.files?.[0]) onChoose(currentTarget.files[0]);
          // Without this, choosing the same file again would cause no change event.
          currentTarget.value = '';
        }}
      />
    </DropZone>
  );
}
