/*
 * Manages one printer, either the main or the kitchen one, with `target` selecting the set of
 * channels. Two requests feed the card: the stored settings, and a status that is polled. A chosen
 * port stays local until the user connects, which stores it first and then tries it, whereas paper
 * width and line feed are saved as soon as they change. Serial ports and printers installed in
 * Windows share this flow but differ in their texts and buttons.
 */
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { Badge, Button, Card, Field, IconButton, Loaded, NumberInput, Select, toast } from '@renderer/ui';
import type { PrinterPort } from '@shared/channels/printer';
import type { PrinterConfig } from '@shared/schemas/printer';
import { IpcChannel } from '@shared/types/ipc.types';
import { isSerialPath } from '@shared/utils/serial-path';
import { Plug, RefreshCw, Save, Unplug } from 'lucide-react';
import { useState } from 'react';

/**
 * Both entries have the same keys, so the card works for either printer without further checks.
 * `as const` keeps the exact channel names as types, which typed calls to `invoke` can rely on.
 */
const CHANNELS = {
  main: {
    getConfig: IpcChannel.PRINTER_GET_CONFIG,
    save: IpcChannel.PRINTER_SAVE_SETTINGS,
    connect: IpcChannel.PRINTER_CONNECT,
    disconnect: IpcChannel.PRINTER_DISCONNECT,
    status: IpcChannel.PRINTER_STATUS,
    test: IpcChannel.PRINTER_PRINT_TEST,
  },
  kitchen: {
    getConfig: IpcChannel.PRINTER_KITCHEN_GET_CONFIG,
    save: IpcChannel.PRINTER_KITCHEN_SAVE_SETTINGS,
    connect: IpcChannel.PRINTER_KITCHEN_CONNECT,
    disconnect: IpcChannel.PRINTER_KITCHEN_DISCONNECT,
    status: IpcChannel.PRINTER_KITCHEN_STATUS,
    test: IpcChannel.PRINTER_KITCHEN_PRINT_TEST,
  },
} as const;

const WIDTH_OPTIONS = [
  { value: 80, label: '80mm (Bobina Larga)' },
  { value: 58, label: '58mm (Bobina Estreita)' },
];

interface PrinterConfigCardProps {
  title: string;
  target: keyof typeof CHANNELS;
  /**
   * Loaded by the parent, so that two cards side by side show the same list and one reload updates
   * both.
   */
  ports: PrinterPort[];
  onReloadPorts: () => Promise<void>;
}

/** Connects one printer, sets its paper width and prints a test page. */
export function PrinterConfigCard({ title, target, ports, onReloadPorts }: PrinterConfigCardProps) {
  const channels = CHANNELS[target];
  const { invoke } = useIpc();
  const config = useRequest(channels.getConfig, [], { reloadOn: ['settings:updated'] });
  // Asked again every 15 seconds (15,000 ms), so a printer that drops out is noticed without any
  // action by the user.
  const status = useRequest(channels.status, [], { every: 15_000 });
  // Undefined until the user picks a port. Until then the card follows the stored port, even when
  // that changes after a reload.
  const [chosenPort, setChosenPort] = useState<string>();

  // The empty string stands for "no port" and disables the connect button.
  const storedPort = config.data?.portPath ?? '';
  const port = chosenPort ?? storedPort;
  const isSerial = isSerialPort(port, ports);
  // The status belongs to the stored port, not to another one that the user has chosen but not saved.
  const connected = status.data?.connected === true && port === storedPort;

  // The port is saved before connecting, and a failed save skips the attempt. All messages use one
  // id, so the loading toast is replaced by the result and doesn't stay on the screen.
  async function connect() {
    const id = `printer-conn-${target}`;
    if (await orToast(invoke(channels.save, { portPath: port }), 'Erro técnico', { id })) {
      toast.loading(isSerial ? 'Conectando...' : 'Salvando e testando...', { id });
      if (await orToast(invoke(channels.connect, { portPath: port }), 'Erro técnico', { id })) {
        toast.success(`${title} ${isSerial ? 'conectada!' : 'configurada com sucesso!'}`, { id });
      } else {
        // The advice depends on the kind of port: a serial printer may have wrong parameters,
        // while any other is looked up by its name in Windows.
        const text = isSerial ? 'Falha ao conectar. Verifique os parâmetros.' : 'Impressora não encontrada no Windows.';
        toast.error(text, { id });
      }
    }
    // Runs after failures too, since the port may have been stored although connecting failed.
    // Both are needed: `connected` compares the chosen port with the stored one and also looks at
    // the status.
    await Promise.all([config.reload(), status.reload()]);
  }

  // The stored port isn't cleared, so the card keeps showing it and the user can connect again
  // with one click. Only the status needs reloading.
  async function disconnect() {
    if (await orToast(invoke(channels.disconnect), 'Erro técnico')) toast.info(`${title} desconectada`);
    await status.reload();
  }

  // Shows the new value at once and puts the stored one back if saving fails. The caller supplies
  // the texts, since width and line feed share this method.
  async function save(changes: PrinterConfig, texts: { saved: string; failed: string }) {
    config.setData((last) => ({ ...last, ...changes }));
    // Contains the target, so that messages from the main card and the kitchen card don't replace
    // each other.
    const id = `printer-paper-${target}`;
    if (await orToast(invoke(channels.save, changes), texts.failed, { id })) toast.success(texts.saved, { id });
    else await config.reload();
  }

  // Sends no settings along. The button is enabled only when `connected` is true, so a port that
  // was chosen but not saved can't be tested.
  async function test() {
    if (await orToast(invoke(channels.test), 'Erro ao imprimir teste')) toast.success('Impressão de teste enviada');
  }

  // If nothing is stored, the fields show 80 mm and 3 lines; these defaults are only displayed,
  // not saved. `Number` makes a value stored as text match the numeric options, so "58" selects
  // 58. A connected serial printer gets the disconnect button. A Windows printer keeps the save
  // button even when it is on-line.
  return (
    <Card
      title={title}
      actions={
        <Badge tone={connected ? 'success' : 'danger'} solid>
          {connected ? 'ON-LINE' : 'OFF-LINE'}
        </Badge>
      }
      className={connected ? 'border-success' : undefined}
    >
      <Loaded request={config}>
        {(stored) => (
          <div className="@container flex flex-col gap-5">
            <div className="flex items-end gap-2">
              <Field label="Dispositivo / Porta" className="flex-1">
                <Select
                  options={portOptions(ports, port)}
                  value={port || null}
                  onChange={setChosenPort}
                  placeholder="Selecionar dispositivo / porta..."
                />
              </Field>
              <IconButton
                icon={RefreshCw}
                label="Atualizar lista de portas"
                variant="secondary"
                onClick={onReloadPorts}
              />
            </div>
            <div className="grid items-end gap-5 @md:grid-cols-2">
              <Field label="Largura do Papel">
                <Select
                  options={WIDTH_OPTIONS}
                  value={Number(stored?.width ?? 80)}
                  onChange={(width) =>
                    void save(
                      { width },
                      {
                        saved: `Largura da bobina ajustada para ${width}mm`,
                        failed: 'Erro ao atualizar largura da bobina',
                      },
                    )
                  }
                />
              </Field>
              <Field label="Linhas a pular no final do cupom">
                <NumberInput
                  min={0}
                  max={15}
                  unit="linhas"
                  placeholder="Linhas a pular..."
                  value={Number(stored?.linesToSkip ?? 3)}
                  onChange={(linesToSkip) =>
                    void save(
                      { linesToSkip },
                      {
                        saved: `Linhas a pular ajustadas para ${linesToSkip}`,
                        failed: 'Erro ao atualizar linhas a pular',
                      },
                    )
                  }
                />
              </Field>
            </div>
            <div className="flex flex-wrap gap-3">
              {isSerial && connected ? (
                <Button variant="danger" icon={Unplug} onClick={disconnect} className="flex-1">
                  Desconectar
                </Button>
              ) : (
                <Button
                  variant="primary"
                  icon={isSerial ? Plug : Save}
                  onClick={connect}
                  disabled={!port}
                  className="flex-1"
                >
                  {isSerial ? 'Conectar' : 'Salvar'}
                </Button>
              )}
              <Button onClick={test} disabled={!connected} className="flex-1">
                Testar
              </Button>
            </div>
          </div>
        )}
      </Loaded>
    </Card>
  );
}

/** The ports as options of a Select. The chosen port stays in the list even if its printer is switched off now. */
function portOptions(ports: PrinterPort[], port: string) {
  // `||` also replaces an empty description, so an option never has a blank label.
  const options = ports.map(({ path, description }) => ({ value: path, label: description || path }));
  // With COM3 stored but only COM5 listed, the options are COM5 and COM3. Without this line, the
  // Select would have a value that matches none of its options.
  if (port && !ports.some(({ path }) => path === port)) options.push({ value: port, label: port });
  return options;
}

/** True for a serial port such as COM3. Otherwise `port` is the name of a printer that is installed in Windows. */
function isSerialPort(port: string, ports: PrinterPort[]): boolean {
  // The type in the list takes precedence. Only a port that isn't listed, such as one that is
  // unplugged, is judged by the form of its name.
  const listed = ports.find(({ path }) => path === port);
  return listed ? listed.type === 'serial' : isSerialPath(port);
}
