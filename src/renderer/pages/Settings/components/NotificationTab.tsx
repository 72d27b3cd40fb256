/*
 * Loads the notification settings, shows them as switches and a volume slider, and writes each
 * change back as a small patch. `save` is the one path for storing: it changes the local copy
 * first, sends only the changed part, and loads the stored settings again if that fails. The test
 * buttons go around this path and only ask the main process for a sample notification. The
 * settings are also reloaded when an update event arrives, so changes made elsewhere show up here.
 */
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { Button, Card, Loaded, Slider, toast } from '@renderer/ui';
import type { NotificationsConfig, NotificationSwitch } from '@shared/schemas/notifications';
import { IpcChannel } from '@shared/types/ipc.types';
import { type Changes, withChanges } from '@shared/utils/changes';
import { Play } from 'lucide-react';

/**
 * `name` is used as the key in `current.events` and in the patch that is saved, so it must match
 * the schema. The order here is the order on the screen.
 */
const EVENT_SWITCHES: { name: NotificationSwitch; label: string; sublabel: string }[] = [
  { name: 'newOrder', label: 'Novos Pedidos', sublabel: 'Emitir alertas p/ novas vendas' },
  { name: 'newMessage', label: 'Novas Mensagens', sublabel: 'Avisos de chat do cliente' },
  { name: 'stuckOrder', label: 'Pedidos Atrasados', sublabel: 'Pedidos parados na produção' },
  { name: 'birthdays', label: 'Aniversariantes', sublabel: 'Notificar aniversários do dia' },
  { name: 'connectionError', label: 'Erros de Conexão', sublabel: 'Notificar iFood/ZarnZap offline' },
];

/** The settings for notifications and their sounds. Each change is saved immediately. */
export default function NotificationTab() {
  const { invoke } = useIpc();
  // `config` holds the only copy of the settings in this tab. There is no separate form state, so
  // whatever `setData` writes is what the controls show.
  const config = useRequest(IpcChannel.NOTIFICATIONS_GET_CONFIG, [], { reloadOn: ['notifications_config:updated'] });

  // Takes a nested patch, not the whole configuration. Switching off birthdays, for example,
  // passes `{ events: { birthdays: false } }`, and the other event switches aren't mentioned in
  // it.
  async function save(changed: Changes<NotificationsConfig>) {
    // Changed before the request is sent, so that a switch moves at once. It works on the last
    // data and not on the rendered `current`, so two quick changes build on each other.
    config.setData((last) => withChanges(last, changed));
    // The success and the error toast share this id, so several quick changes don't pile up
    // messages.
    const id = 'notifications';
    const request = invoke(IpcChannel.NOTIFICATIONS_UPDATE_CONFIG, changed);
    if (await orToast(request, 'Erro ao salvar configurações', { id })) toast.success('Configurações salvas', { id });
    else await config.reload(); // show the stored settings again instead of the ones that couldn't be saved
  }

  // A failed test is only logged to the console. Nothing is stored here, so there is no state to
  // restore.
  const test = (type: 'new_order' | 'new_message') => invoke('notification:test', type).catch(console.error);

  // The slider splits its work: `onChange` only moves the local value, and `onCommit` saves it.
  // Dragging from 40 to 70 thus changes the number on the screen along the way, but sends a single
  // `{ volume: 70 }` when the value is committed. Saving in `onChange` would send a request and
  // show a toast for each step in between.
  return (
    <Loaded request={config}>
      {(current) => (
        <div className="@container">
          <div className="grid items-start gap-5 @3xl:grid-cols-2">
            <div className="flex flex-col gap-5">
              <Card title="Alertas do Sistema">
                <div className="flex flex-col gap-3">
                  <ToggleRow
                    label="Sons Global"
                    sublabel="Ativa todos os alertas sonoros"
                    checked={current.sounds}
                    onChange={(sounds) => void save({ sounds })}
                  />
                  <ToggleRow
                    label="Notificações OS"
                    sublabel="Exibe popups nativos do Windows"
                    checked={current.system}
                    onChange={(system) => void save({ system })}
                  />
                  <Slider
                    label="Volume Global do Sistema"
                    unit="%"
                    value={current.volume}
                    onChange={(volume) => config.setData((last) => ({ ...last, volume }))}
                    onCommit={(volume) => void save({ volume })}
                  />
                </div>
              </Card>
              <Card title="Painel de Teste de Áudio">
                <div className="flex flex-wrap gap-3">
                  <Button icon={Play} className="flex-1" onClick={() => test('new_order')}>
                    Novo Pedido
                  </Button>
                  <Button icon={Play} className="flex-1" onClick={() => test('new_message')}>
                    Nova Mensagem
                  </Button>
                </div>
              </Card>
            </div>
            <Card title="Eventos Notificáveis">
              <div className="flex flex-col gap-3">
                {EVENT_SWITCHES.map(({ name, label, sublabel }) => (
                  <ToggleRow
                    key={name}
                    label={label}
                    sublabel={sublabel}
                    checked={current.events[name]}
                    onChange={(on) => void save({ events: { [name]: on } })}
                  />
                ))}
              </div>
            </Card>
          </div>
        </div>
      )}
    </Loaded>
  );
}
