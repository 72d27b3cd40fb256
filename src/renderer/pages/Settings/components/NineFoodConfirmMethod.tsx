/*
 * Shows one button for each way of accepting 99Food orders and sends the pressed choice over IPC.
 * A successful change is followed by a refresh of the 99Food store, because the component keeps no
 * choice of its own.
 */
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useNineFoodStore } from '@renderer/stores/ninefood-store';
import { Button, Card, toast } from '@renderer/ui';
import type { ConfirmMethod } from '@shared/channels/ninefood';
import { IpcChannel } from '@shared/types/ipc.types';

/**
 * The order here is the order of the buttons. With "as const" each method keeps its literal type,
 * 1 or 2, instead of widening to number. The label is for the button, the name for the toast.
 */
const METHODS = [
  { method: 2, label: 'ZarnFood PDV (OPENAPI)', name: 'PDV (OPENAPI)' },
  { method: 1, label: 'Tablet Oficial (BAPP)', name: 'App (BAPP)' },
] as const;

/**
 * Lets staff choose whether ZarnFood or 99Food's tablet accepts new orders. Pressing the selected button sends the
 * choice again, because 99Food may have changed this setting.
 */
export function NineFoodConfirmMethod({ method: chosen = 2 }: { method?: ConfirmMethod }) {
  const { invoke } = useIpc();
  const fetchStatus = useNineFoodStore((store) => store.fetchStatus);

  async function choose({ method, name }: (typeof METHODS)[number]) {
    const request = invoke(IpcChannel.NINEFOOD_SET_CONFIRM_METHOD, { method });
    // After a failure the highlighted button stays the same, since nothing was changed locally.
    if (!(await orToast(request, 'Erro ao alterar método de confirmação'))) return;
    toast.success(`Método alterado para: ${name}`);
    await fetchStatus();
  }

  // The highlight follows the method prop, so it moves when the parent passes a new value and not
  // on the press itself. Without a method, chosen is 2 and the first button is highlighted.
  return (
    <Card
      title="Método de Confirmação de Pedidos"
      description="Escolha se os pedidos serão aceitos automaticamente no PDV do ZarnFood (OPENAPI) ou no tablet parceiro (BAPP)."
      className="@4xl:col-span-2"
    >
      <div className="flex flex-wrap gap-2 *:flex-1">
        {METHODS.map((each) => (
          <Button
            key={each.method}
            variant={each.method === chosen ? 'primary' : 'secondary'}
            aria-pressed={each.method === chosen}
            onClick={() => choose(each)}
          >
            {each.label}
          </Button>
        ))}
      </div>
    </Card>
  );
}
