/*
 * Edits the restaurant's service settings and its delivery rules in one form, although they are
 * stored in two places. The outer component loads both and mounts the form only when both are
 * there. The form tracks edits in two separate sets, and `save` first adds a zone or range that
 * was typed but not yet added, then lets `store` write each set through its own channel. After
 * that, the data is reloaded, the saved edits are dropped, and the web menu is synchronized.
 */
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orThrow, orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useChanges } from '@renderer/lib/useChanges';
import { useRequest } from '@renderer/lib/useRequest';
import { Card, Field, Loaded, MoneyInput, NumberInput } from '@renderer/ui';
import type { DeliveryFeeConfig } from '@shared/schemas/delivery-fees';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Restaurant } from '@shared/types/records';
import { changesOf } from '@shared/utils/changes';
import { useState } from 'react';

import {
  addRange,
  addTyped,
  addZone,
  DEFAULT_RADIUS_KM,
  type DeliveryRules,
  NO_RANGE,
  NO_ZONE,
  readDeliveryRules,
} from '../delivery-rules';
import { syncWebMenu } from '../sync-web-menu';
import { DeliveryFees } from './DeliveryFees';
import { SaveBar } from './SaveBar';

export default function OperationsTab() {
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] });
  // If the delivery rules can't be loaded, no form is shown. A form without rules would overwrite the stored ones.
  const fees = useRequest(IpcChannel.DIGITAL_MENU_GET_DELIVERY_CONFIG, [], { reloadOn: ['settings:updated'] });
  // Both are reloaded together, because the form's delivery rules are read from the delivery
  // configuration and the restaurant.
  const reload = () => Promise.all([restaurant.reload(), fees.reload()]);
  // Without an error, the falsy value is passed through, so the prefix alone never counts as an
  // error.
  const error = restaurant.error && `Erro ao buscar dados de operação: ${restaurant.error}`;
  const skeleton = <output className="text-muted">Carregando...</output>;
  // Only the error text of the restaurant's request is replaced. The two loaders are nested so
  // that the form starts with both results: its edits are compared with these values. If the
  // request yields no restaurant, nothing is shown.
  return (
    <Loaded request={{ ...restaurant, error }} skeleton={skeleton}>
      {(stored) =>
        stored && (
          <Loaded request={fees} skeleton={skeleton}>
            {(config) => <OperationsForm restaurant={stored} config={config} onSaved={reload} />}
          </Loaded>
        )
      }
    </Loaded>
  );
}

interface OperationsFormProps {
  restaurant: Restaurant;
  /**
   * Null means that no delivery rules are stored yet. This is a valid state and not a failed load,
   * and `store` then handles the first save differently.
   */
  config: DeliveryFeeConfig | null;
  /**
   * Must resolve only after the new data has been loaded, because `store` drops the saved edits
   * right after it.
   */
  onSaved: () => Promise<unknown>;
}

function OperationsForm({ restaurant, config, onSaved }: OperationsFormProps) {
  const { invoke } = useIpc();
  // Only these four fields of the restaurant can be changed here. They go to RESTAURANT_UPDATE,
  // while the fields of `rulesForm` go to the delivery configuration.
  const serviceForm = useChanges({
    useCashControl: restaurant.useCashControl,
    deliveryEnabled: restaurant.deliveryEnabled,
    minOrderValue: restaurant.minOrderValue,
    serviceFeePercent: restaurant.serviceFeePercent,
  });
  // The basis for comparison in `store`: a rule counts as edited if it differs from this value.
  const storedRules = readDeliveryRules(config, restaurant);
  const rulesForm = useChanges(storedRules);
  // The zone and range that are still being typed are kept outside `rulesForm`, since they aren't
  // part of the rules until they are added.
  const [typedZone, setTypedZone] = useState(NO_ZONE);
  const [typedRange, setTypedRange] = useState(NO_RANGE);
  const { values: service, change: changeService } = serviceForm;
  const { values: rules, change: changeRules } = rulesForm;

  // `shown` is passed in instead of being read from `rules`, because `save` may just have added a
  // typed zone or range that isn't in the form's state.
  async function store(shown: DeliveryRules) {
    // Stops here on failure, so the delivery rules aren't touched. If the second write fails
    // instead, this one stays stored, but no edits are dropped, so the user can simply save again.
    if (serviceForm.hasChanged) await orThrow(invoke(IpcChannel.RESTAURANT_UPDATE, serviceForm.changes));
    // If no delivery rules were stored when this form was opened, check again: another window may have saved some.
    const stored = config ?? (await invoke(IpcChannel.DIGITAL_MENU_GET_DELIVERY_CONFIG));
    // If no rules are stored, save all rules in the form. Otherwise, save only those that the user has edited.
    const changes = stored ? changesOf(storedRules, shown) : shown;
    // When only service settings were edited, the difference is empty and the second request is
    // skipped.
    if (Object.keys(changes).length > 0) {
      await orThrow(invoke(IpcChannel.DIGITAL_MENU_SAVE_DELIVERY_CONFIG, changes, 'changes'));
    }
    // The reload comes before the edits are dropped. In the opposite order, the inputs could fall
    // back to the old stored values until the new ones arrive.
    await onSaved();
    serviceForm.dropSaved();
    rulesForm.dropSaved();
    // `typedZone` is the value from when saving began. If the user has typed something else since
    // then, `last` differs and is kept. The same holds for the range below.
    setTypedZone((last) => (last === typedZone ? NO_ZONE : last));
    setTypedRange((last) => (last === typedRange ? NO_RANGE : last));
    // Gives `orToast` a truthy result, by which `save` tells success from failure.
    return true;
  }

  // A typed row is added only for the mode that is active, so a half-filled distance range doesn't
  // block saving in 'neighborhood' mode.
  async function save() {
    const { mode } = rules;
    const zones =
      mode === 'neighborhood' ? addTyped(rules.zones, typedZone, addZone, 'Informe a taxa do bairro') : rules.zones;
    const ranges =
      mode === 'distance' ? addTyped(rules.ranges, typedRange, addRange, 'Informe a taxa da faixa') : rules.ranges;
    // `addTyped` gives no list when the typed row can't be added. Nothing is written then, not
    // even the service settings.
    if (!zones || !ranges) return;
    // `store` throws when a write fails, and `orToast` turns that into the message. The web menu
    // is synchronized only after everything has been stored.
    const saved = await orToast(store({ ...rules, zones, ranges }), 'Erro ao salvar operações');
    if (saved) await syncWebMenu('Configurações de operações e entrega salvas');
  }

  // The cards mix both sets of edits: pickup belongs to the rules, while delivery and cash control
  // belong to the restaurant. An empty or zero radius becomes DEFAULT_RADIUS_KM, so the limit
  // can't be cleared. For free delivery, 0 means off: it is shown as an empty field with a
  // placeholder, and emptying the field stores 0 again.
  return (
    <div className="@container">
      <div className="flex flex-col gap-5">
        <Card title="Parâmetros de Atendimento">
          <div className="grid gap-3 @4xl:grid-cols-3">
            <ToggleRow
              label="Fluxo de Caixa"
              sublabel="Exigir abertura e fechamento de caixa para as vendas."
              checked={service.useCashControl}
              onChange={(useCashControl) => changeService({ useCashControl })}
            />
            <ToggleRow
              label="Retirada / Para Levar"
              sublabel="Permitir pedidos para retirada no balcão."
              checked={rules.pickupEnabled}
              onChange={(pickupEnabled) => changeRules({ pickupEnabled })}
            />
            <ToggleRow
              label="Delivery"
              sublabel="Permitir pedidos para entrega na casa do cliente."
              checked={service.deliveryEnabled}
              onChange={(deliveryEnabled) => changeService({ deliveryEnabled })}
            />
          </div>
        </Card>

        <Card
          title="Regras de Taxa de Entrega (Delivery)"
          description="Escolha o modelo de cobrança para entrega no cardápio digital e no atendimento."
        >
          <DeliveryFees
            rules={rules}
            onChange={changeRules}
            typedZone={typedZone}
            onTypeZone={setTypedZone}
            typedRange={typedRange}
            onTypeRange={setTypedRange}
          />
        </Card>

        <Card title="Limites de Atendimento e Valores Mínimos">
          <div className="grid gap-5 @lg:grid-cols-2 @5xl:grid-cols-4">
            <Field
              label="Alcance Máx. (Raio em km)"
              hint="Clientes além deste raio serão bloqueados no checkout por estarem fora da área."
            >
              <NumberInput
                nullable
                value={rules.maxRadiusKm}
                onChange={(km) => changeRules({ maxRadiusKm: km || DEFAULT_RADIUS_KM })}
                min={0.5}
                step={0.5}
                decimals={2}
                unit="km"
              />
            </Field>
            <Field
              label="Frete Grátis Acima de (R$)"
              hint="Pedidos com produtos acima deste valor ganham frete grátis (0 = desativado)."
            >
              <MoneyInput
                nullable
                value={rules.freeAboveOrder || null}
                onChange={(reais) => changeRules({ freeAboveOrder: reais ?? 0 })}
                placeholder="0 (Desativado)"
              />
            </Field>
            <Field label="Pedido Mínimo (R$)" hint="Valor mínimo em compras para permitir envio do pedido.">
              <MoneyInput
                value={service.minOrderValue}
                onChange={(minOrderValue) => changeService({ minOrderValue })}
              />
            </Field>
            <Field label="Taxa de Serviço (%)" hint="Cobrado no fechamento de mesa no salão (ex: 10%).">
              <NumberInput
                value={service.serviceFeePercent}
                onChange={(serviceFeePercent) => changeService({ serviceFeePercent })}
                min={0}
                max={100}
                decimals={2}
                unit="%"
              />
            </Field>
          </div>
        </Card>
      </div>
      <SaveBar hasChanged={serviceForm.hasChanged || rulesForm.hasChanged} onClick={save}>
        Salvar Configurações de Operação
      </SaveBar>
    </div>
  );
}
