/*
 * Shows the stock settings and saves each one as soon as it is changed, without a save button. A
 * change goes into the local copy of the settings first, so the controls react at once, and is
 * then sent to the main process. If that fails, the stored settings are loaded again and replace
 * the local copy. The list is also fetched again on `stock:updated`.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Card, Field, Select, toast } from '@renderer/ui';
import type { StockSettings } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';

/**
 * `as const` keeps the values as literal types instead of `string`, so that the selected one can
 * be checked against the type of `stock_cost_method`.
 */
const COST_METHODS = [
  { value: 'weighted_avg', label: 'Custo Médio Ponderado (Padrão BR)' },
  { value: 'last_cost', label: 'Custo da Última Compra' },
] as const;

export default function StockSettingsTab() {
  const { invoke } = useIpc();
  const settings = useRequest(IpcChannel.STOCK_GET_SETTINGS, [], { reloadOn: ['stock:updated'] });

  // Takes only the settings that change together. The switch for the automatic menu passes two,
  // `stock_auto_disable` and `stock_auto_enable`, and is shown as on only if both are true. If
  // just one of them is stored as true, the switch is off, and turning it on sets both.
  async function save(changed: Partial<StockSettings>) {
    // Merges the change into the latest data instead of the data of the last render, so two quick
    // changes to different settings don't undo each other on the screen.
    settings.setData((last) => ({ ...last, ...changed }));
    // The success and the failure message share this id, and so do the messages of repeated saves,
    // so they count as one toast.
    const id = 'stock-settings';
    if (await orToast(invoke(IpcChannel.STOCK_UPDATE_SETTINGS, changed), 'Erro ao salvar configuração', { id })) {
      toast.success('Configuração de estoque atualizada com sucesso!', { id });
      // Tells listeners in this window that the settings have changed. It is sent after the update
      // has succeeded, so a listener that fetches the settings doesn't read them before the save.
      // A DOM event like this doesn't reach other windows.
      window.dispatchEvent(new Event('stock-settings-updated'));
    } else {
      await settings.reload(); // show the stored settings again instead of the ones that couldn't be saved
    }
  }

  return (
    <LoadedWithWarning request={settings} failure="Erro ao carregar configurações de estoque">
      {(current) => (
        <div className="@container">
          <div className="grid items-start gap-5 @3xl:grid-cols-2">
            <Card
              title="Parâmetros de Custeio & Regras"
              description="Definições fiscais e controle de limites de vendas."
            >
              <div className="flex flex-col gap-3">
                <ToggleRow
                  label="Ativar Controle de Estoque"
                  sublabel="Ativa o decremento de insumos em tempo real a cada pedido finalizado no POS ou WhatsApp."
                  checked={current.stock_enabled}
                  onChange={(on) => void save({ stock_enabled: on })}
                />
                <ToggleRow
                  label="Permitir Venda Sem Estoque"
                  sublabel="Permite vender produtos esgotados no POS, gerando saldos negativos de insumos para posterior acerto."
                  checked={current.stock_allow_negative}
                  onChange={(on) => void save({ stock_allow_negative: on })}
                />
                <Field
                  label="Método de Custeio de Estoque"
                  hint="Define como o sistema recalcula os custos médios nas compras manuais ou NF-e XML."
                >
                  <Select
                    options={COST_METHODS}
                    value={current.stock_cost_method}
                    onChange={(method) => void save({ stock_cost_method: method })}
                  />
                </Field>
              </div>
            </Card>
            <Card
              title="Automatizações & Alertas"
              description="Sincronização de catálogo online e notificações críticas."
            >
              <div className="flex flex-col gap-3">
                <ToggleRow
                  label="Auto-desativar no Cardápio"
                  sublabel="Desativa automaticamente itens no cardápio digital/iFood ao zerar o estoque local de insumos."
                  checked={current.stock_auto_disable && current.stock_auto_enable}
                  onChange={(on) => void save({ stock_auto_disable: on, stock_auto_enable: on })}
                />
                <ToggleRow
                  label="Alertas de Estoque Baixo"
                  sublabel="Exibe notificações nativas do Windows e avisos visuais ao atingir limites mínimos de estoque."
                  checked={current.stock_alert_notification}
                  onChange={(on) => void save({ stock_alert_notification: on })}
                />
              </div>
            </Card>
          </div>
        </div>
      )}
    </LoadedWithWarning>
  );
}
