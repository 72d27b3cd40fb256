import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { isFailure, orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { Card, Field, Loaded, MoneyInput, NumberInput } from '@renderer/ui';
import type { DeliveryFeeConfig } from '@shared/schemas/delivery-fees';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Restaurant } from '@shared/types/records';
import { useState } from 'react';

import { DEFAULT_RADIUS_KM, type DeliveryRules, readDeliveryRules } from '../delivery-rules';
import { syncWebMenu } from '../sync-web-menu';
import { DeliveryFees } from './DeliveryFees';
import { SaveBar } from './SaveBar';

type Service = Pick<Restaurant, 'useCashControl' | 'deliveryEnabled' | 'minOrderValue' | 'serviceFeePercent'>;

export default function OperationsTab() {
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, []);
  // Rules that couldn't be read must not look like none: the next save would replace them.
  const fees = useRequest(IpcChannel.DIGITAL_MENU_GET_DELIVERY_CONFIG, []);
  return (
    <Loaded request={restaurant}>
      {(stored) =>
        stored && <Loaded request={fees}>{(config) => <OperationsForm restaurant={stored} config={config} />}</Loaded>
      }
    </Loaded>
  );
}

function OperationsForm({ restaurant, config }: { restaurant: Restaurant; config: DeliveryFeeConfig | null }) {
  const { invoke } = useIpc();
  const [service, setService] = useState<Service>({
    useCashControl: restaurant.useCashControl,
    deliveryEnabled: restaurant.deliveryEnabled,
    minOrderValue: restaurant.minOrderValue,
    serviceFeePercent: restaurant.serviceFeePercent,
  });
  const [rules, setRules] = useState(() => readDeliveryRules(config, restaurant));
  const changeService = (change: Partial<Service>) => setService((last) => ({ ...last, ...change }));
  const changeRules = (change: Partial<DeliveryRules>) => setRules((last) => ({ ...last, ...change }));

  async function store() {
    // The counter and the AI attendant charge one fee; in the other modes it stays what it was.
    const ownFee = rules.mode === 'fixed' ? { deliveryFee: rules.fee } : {};
    const answer = await invoke(IpcChannel.RESTAURANT_UPDATE, {
      ...service,
      ...ownFee,
      deliveryRadiusKm: rules.maxRadiusKm,
    });
    return isFailure(answer) ? answer : invoke(IpcChannel.DIGITAL_MENU_SAVE_DELIVERY_CONFIG, rules);
  }

  async function save() {
    const saved = await orToast(store(), 'Erro ao salvar operações');
    if (saved) await syncWebMenu('Configurações de operações e entrega salvas');
  }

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
          <DeliveryFees rules={rules} onChange={changeRules} />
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
      <SaveBar onClick={save}>Salvar Configurações de Operação</SaveBar>
    </div>
  );
}
