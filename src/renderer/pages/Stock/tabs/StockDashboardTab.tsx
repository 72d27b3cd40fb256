/*
 * Gives a summary of the stock: key figures, the latest movements and the pending alerts. Three
 * separate requests feed the three areas, each with its own loading and failure state, so one that
 * fails does not hide the others. All of them load again when the stock changes. Staff can
 * acknowledge an alert here, which reloads just the alerts.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { cn, orToast, useIpc } from '@renderer/lib';
import { Button, Card, Metric, type MetricProps, toast } from '@renderer/ui';
import type { StockAlert, StockDashboard } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { formatMoney } from '@shared/utils/money';
import { formatDecimal } from '@shared/utils/stock';

import { MovementTimeline } from '../components/MovementTimeline';
import { ALERT_LABELS } from '../labels';
import { READING_FAILURE, useStockRequest } from '../useStockRequest';

/**
 * Sent as the limit of the request, so the timeline receives a short list and needs no pagination.
 */
const LATEST = 10;

/**
 * Each entry pairs a label and tone with a function that reads its value from the loaded data, so
 * a new figure needs only a new entry. The label is also the React key and has to be unique. The
 * widest layout has six columns, which fits these six entries in one row.
 */
const FIGURES: { label: string; tone: MetricProps['tone']; value: (figures: StockDashboard) => string | number }[] = [
  { label: 'Itens Controlados', tone: 'neutral', value: ({ controlledProducts }) => controlledProducts },
  { label: 'Itens em Alerta', tone: 'warning', value: ({ lowStockProducts }) => lowStockProducts },
  { label: 'Itens Esgotados', tone: 'danger', value: ({ outOfStockProducts }) => outOfStockProducts },
  { label: 'Valor Inventário', tone: 'success', value: ({ inventoryValue }) => formatMoney(inventoryValue) },
  { label: 'CMV (30 dias)', tone: 'delivering', value: ({ cmv }) => formatMoney(cmv) },
  { label: 'Entradas do Mês', tone: 'info', value: ({ monthlyPurchases }) => formatMoney(monthlyPurchases) },
];

export function StockDashboardTab() {
  const { invoke } = useIpc();
  const figures = useStockRequest(IpcChannel.STOCK_DASHBOARD, []);
  const latest = useStockRequest(IpcChannel.STOCK_GET_MOVEMENTS, [{ limit: LATEST }]);
  // Asks for pending alerts only. The list is therefore what is still to be dealt with, and an
  // empty one means there is nothing to do.
  const alerts = useStockRequest(IpcChannel.STOCK_GET_ALERTS, [{ status: 'pending' }]);

  // Takes the whole alert from the row but sends only its id.
  async function acknowledge({ id }: StockAlert) {
    const request = invoke(IpcChannel.STOCK_ACKNOWLEDGE_ALERT, { alertId: id });
    // After a failure `orToast` has shown the error, and the alert stays in the list so that staff
    // can try again.
    if (!(await orToast(request, 'Erro ao reconhecer o alerta'))) return;
    toast.success('Alerta reconhecido.');
    // The alert is not removed by hand. It drops out because the repeated request asks for pending
    // alerts and this one no longer is.
    await alerts.reload();
  }

  // The figures take their text colour from the tone of the card, except neutral ones, which keep
  // the normal colour.
  return (
    <div className="flex flex-col gap-4 lg:h-full">
      <LoadedWithWarning request={figures} failure={READING_FAILURE}>
        {(data) => (
          <div className="grid grid-cols-2 gap-3 md:grid-cols-3 xl:grid-cols-6">
            {FIGURES.map(({ label, tone, value }) => (
              <Metric
                key={label}
                label={label}
                tone={tone}
                value={<span className={cn('text-lg', tone !== 'neutral' && 'text-(--tint)')}>{value(data)}</span>}
              />
            ))}
          </div>
        )}
      </LoadedWithWarning>
      <div className="grid min-h-96 gap-4 lg:flex-1 lg:grid-cols-5 lg:*:overflow-y-auto">
        <Card title="Atividade de Estoque Recente" className="lg:col-span-3">
          <LoadedWithWarning request={latest} failure={READING_FAILURE}>
            {({ movements }) => <MovementTimeline movements={movements} />}
          </LoadedWithWarning>
        </Card>
        <Card title="Alertas Críticos Ativos" className="lg:col-span-2">
          <LoadedWithWarning request={alerts} failure={READING_FAILURE}>
            {(pending) => <Alerts alerts={pending} onAcknowledge={acknowledge} />}
          </LoadedWithWarning>
        </Card>
      </div>
    </div>
  );
}

/**
 * The return type `unknown` accepts the async `acknowledge`. The list ignores the promise, so
 * errors have to be handled in the function itself, as `orToast` does there.
 */
interface AlertsProps {
  alerts: StockAlert[];
  onAcknowledge: (alert: StockAlert) => unknown;
}

function Alerts({ alerts, onAcknowledge }: AlertsProps) {
  // Rendered only once the request has delivered its data, so the good news does not flash up
  // while the alerts are still loading.
  if (alerts.length === 0) {
    return (
      <p className="text-muted py-8 text-center">Estoque ideal! Nenhum alerta de estoque baixo ou crítico pendente.</p>
    );
  }
  // The quantity shown is the one stored with the alert as it was loaded, followed by the
  // product's unit.
  return (
    <ul className="flex flex-col gap-2">
      {alerts.map((alert) => (
        <li key={alert.id} className="tint-danger tinted flex items-center gap-3 rounded-md border py-2 pr-2 pl-3">
          <div className="min-w-0 flex-1">
            <p className="truncate font-semibold">{alert.productName}</p>
            <p className="text-sm">
              <strong>{ALERT_LABELS[alert.type]}</strong> · Qtd Atual: {formatDecimal(alert.currentStock)}{' '}
              {alert.stockUnit}
            </p>
          </div>
          <Button size="sm" onClick={() => onAcknowledge(alert)}>
            Resolver
          </Button>
        </li>
      ))}
    </ul>
  );
}
