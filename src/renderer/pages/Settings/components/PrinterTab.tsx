/*
 * Sets how many printers are used and what is printed automatically. The tab loads the printer
 * mode and the list of ports, then shows one or two `PrinterConfigCard`s that share that list.
 * `Rules` loads its own configuration and works independently of the mode. Both parts show a
 * change immediately, save it, and load the stored state again if saving fails.
 */
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orThrow, orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { Card, Field, Loaded, NumberInput, RadioGroup, Select, toast } from '@renderer/ui';
import type { Configuration } from '@shared/channels/ai';
import type { PrinterMode } from '@shared/channels/printer';
import { IpcChannel } from '@shared/types/ipc.types';
import { ChefHat, Printer } from 'lucide-react';

import { PrinterConfigCard } from './PrinterConfigCard';

/**
 * Used twice: as the options of the radio group, and to find the label for the message after a
 * change.
 */
const MODES = [
  {
    value: 'single',
    label: 'Uma Impressora',
    description: 'Uma impressora para pedidos e cozinha',
    icon: Printer,
  },
  {
    value: 'dual',
    label: 'Duas Impressoras',
    description: 'Impressoras separadas para pedidos e cozinha',
    icon: ChefHat,
  },
] as const;

/**
 * Taken from the configuration's type, so the options below can't contain a value that the setting
 * doesn't accept.
 */
type ReceiptPrinting = Configuration['global_auto_print'];

const RECEIPT_OPTIONS: { value: ReceiptPrinting; label: string }[] = [
  { value: 'none', label: 'Nenhum' },
  { value: 'delivery', label: 'Apenas Entregas' },
  { value: 'all', label: 'Todos os Pedidos' },
];

export default function PrinterTab() {
  const { invoke } = useIpc();
  // Loaded once for the whole tab, because both cards choose from the same ports.
  const ports = useRequest(IpcChannel.PRINTER_LIST_PORTS, []);
  const mode = useRequest(IpcChannel.PRINTER_GET_MODE, [], { reloadOn: ['settings:updated'] });

  // The mode changes locally first, so the cards for one or two printers appear without waiting
  // for the answer. A failed request reloads the stored mode, which switches the layout back.
  async function changeMode(chosen: PrinterMode) {
    mode.setData(() => ({ mode: chosen }));
    if (await orToast(invoke(IpcChannel.PRINTER_SET_MODE, { mode: chosen }), 'Erro ao alterar modo')) {
      // `chosen` comes from the radio group, whose options are this same list, so `find` has a
      // match.
      toast.success(`Modo: ${MODES.find(({ value }) => value === chosen)!.label}`);
    } else await mode.reload();
  }

  // While the ports are loading, the list is empty. A card can still show its stored port then,
  // because it adds that one to its options itself.
  const printer = { ports: ports.data ?? [], onReloadPorts: ports.reload };
  // The 'main' printer is used in both modes, and 'dual' only adds the 'kitchen' one. `Rules`
  // stands outside the loader, so it appears even if the mode can't be loaded.
  return (
    <div className="@container">
      <div className="flex flex-col gap-5">
        <Card title="Regras de Impressão e Vias">
          <Rules />
        </Card>
        <Loaded request={mode}>
          {({ mode: current }) => (
            <>
              <Card title="Modo de Impressão">
                <RadioGroup<PrinterMode>
                  label="Modo de Impressão"
                  options={MODES}
                  value={current}
                  onChange={(chosen) => void changeMode(chosen)}
                  className="@2xl:grid-cols-2"
                />
              </Card>
              {current === 'single' ? (
                <PrinterConfigCard title="Impressora" target="main" {...printer} />
              ) : (
                <div className="grid items-start gap-5 @4xl:grid-cols-2">
                  <PrinterConfigCard title="Impressora de Pedidos & Vendas" target="main" {...printer} />
                  <PrinterConfigCard title="Impressora de Produção (Cozinha / Bar)" target="kitchen" {...printer} />
                </div>
              )}
            </>
          )}
        </Loaded>
      </div>
    </div>
  );
}

/** The settings for automatic printing. Each change is saved immediately. */
function Rules() {
  const { invoke } = useIpc();
  const config = useRequest(IpcChannel.AI_GET_CONFIG, [], { reloadOn: ['settings:updated'] });

  // Used by all three settings below, each of which passes a patch with one key and its own
  // messages.
  async function save(changes: Partial<Configuration>, texts: { saved: string; failed: string }) {
    // `last &&` leaves data that hasn't been loaded as it is, instead of building a configuration
    // from the patch alone.
    config.setData((last) => last && { ...last, ...changes });
    const id = 'printing-rules';
    // Ends here on failure, so neither the success message nor the event below is sent for a
    // change that wasn't stored.
    if (!(await orToast(write(changes), texts.failed, { id }))) return config.reload();
    toast.success(texts.saved, { id });
    // Tells listeners elsewhere in this window that the configuration has changed. It comes after
    // the write, so a listener that loads the configuration gets the new values.
    window.dispatchEvent(new Event('config-updated'));
  }

  // Up to two writes, in a fixed order. If the second fails, the first stays stored, and the
  // reload in `save` then shows what is really there.
  async function write(changes: Partial<Configuration>) {
    // Throws on failure, so the printer's own switch isn't changed when the main setting couldn't
    // be saved.
    const answer = await orThrow(invoke(IpcChannel.AI_UPDATE_CONFIG, changes));
    // Checks for the key and not for its value, so 'none' also goes on to the second write. That
    // write turns three choices into two: 'delivery' and 'all' give `autoPrint: true`, and 'none'
    // gives false. Changes to the copies or the kitchen receipt end here.
    if (!('global_auto_print' in changes)) return answer;
    // The printer's settings have their own switch for automatic receipts, so update that as well.
    return invoke(IpcChannel.PRINTER_SAVE_SETTINGS, { autoPrint: changes.global_auto_print !== 'none' });
  }

  const changeReceipts = (receipts: ReceiptPrinting) =>
    save(
      { global_auto_print: receipts },
      { saved: 'Configuração de impressão atualizada', failed: 'Erro ao salvar configuração' },
    );
  const changeCopies = (copies: number) =>
    save(
      { global_delivery_print_copies: copies },
      { saved: 'Número de vias atualizado', failed: 'Erro ao salvar número de vias' },
    );
  const changeKitchen = (on: boolean) =>
    save(
      { global_auto_print_kitchen: on },
      { saved: 'Impressão de cozinha atualizada', failed: 'Erro ao salvar configuração de cozinha' },
    );

  // The controls show `rules` directly, so the local change in `save` is what moves them. At least
  // one copy is required; to print no receipts, the user chooses 'Nenhum' in the first field.
  return (
    <Loaded request={config}>
      {(rules) => (
        <div className="grid items-start gap-5 @2xl:grid-cols-2">
          <Field
            label="Imprimir Cupom de Pedido"
            hint="Controla para quais pedidos o cupom completo será impresso na confirmação."
          >
            <Select
              options={RECEIPT_OPTIONS}
              value={rules.global_auto_print}
              onChange={(receipts) => void changeReceipts(receipts)}
            />
          </Field>
          <Field
            label="Número de Vias (Entrega)"
            hint="Quantidade de vias impressas do cupom completo caso o pedido seja do tipo Entrega."
          >
            <NumberInput
              stepper
              min={1}
              value={rules.global_delivery_print_copies}
              onChange={(copies) => void changeCopies(copies)}
            />
          </Field>
          <div className="@2xl:col-span-2">
            <h3 className="mb-1.5 text-sm font-semibold">Cupom de Cozinha</h3>
            <ToggleRow
              label="Imprimir na Cozinha"
              sublabel="Se habilitado, envia automaticamente a via de produção para a cozinha na confirmação."
              checked={rules.global_auto_print_kitchen}
              onChange={(on) => void changeKitchen(on)}
            />
          </div>
        </div>
      )}
    </Loaded>
  );
}
