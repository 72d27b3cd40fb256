/*
 * Shows three stock analyses, each with its own request and its own loading wrapper, so one that
 * fails or is slow does not hold back the others. The figures for turnover and shortages are drawn
 * by two small components below. The chart waits twice: first for its data, then for its code,
 * with a loading screen during the second wait.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { Card, LoadingScreen } from '@renderer/ui';
import type { ReplenishmentSuggestion, StockTurnover } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { formatDecimal } from '@shared/utils/stock';
import { lazy, Suspense } from 'react';

import { READING_FAILURE, useStockRequest } from '../useStockRequest';

/** The chart's code is loaded only when the chart is shown, because the chart library is large. */
const ABCChart = lazy(async () => ({ default: (await import('../components/ABCChart')).ABCChart }));

/**
 * Limits the shortage cards to one full row on wide screens, where the grid has 4 columns;
 * narrower ones show 2 rows of 2. The cut takes the first entries in the order they arrive, so
 * that order decides which products are seen. With fewer products, slice() returns them all.
 */
const SHOWN = 4;

/**
 * Shows how fast the stock is sold, which products must be bought soon, and which ones bring in most of the revenue.
 */
export function AnalyticsTab() {
  const curve = useStockRequest(IpcChannel.STOCK_ABC_CURVE, []);
  const turnover = useStockRequest(IpcChannel.STOCK_TURNOVER, []);
  const shortages = useStockRequest(IpcChannel.STOCK_REPLENISHMENT, [{ mode: 'minimo' }]);

  return (
    <div className="space-y-4">
      <div className="grid gap-4 lg:grid-cols-4">
        <Card title="Giro de Estoque">
          <LoadedWithWarning request={turnover} failure={READING_FAILURE}>
            {(figures) => <Turnover {...figures} />}
          </LoadedWithWarning>
        </Card>
        <Card title="Cobertura em Dias Restantes" className="lg:col-span-3">
          <LoadedWithWarning request={shortages} failure={READING_FAILURE}>
            {(products) => (
              <ul className="grid grid-cols-2 gap-3 xl:grid-cols-4">
                {products.slice(0, SHOWN).map((product) => (
                  <Shortage key={product.productId} {...product} />
                ))}
              </ul>
            )}
          </LoadedWithWarning>
        </Card>
      </div>
      <LoadedWithWarning request={curve} failure={READING_FAILURE}>
        {(data) => (
          <Suspense fallback={<LoadingScreen />}>
            <ABCChart data={data} />
          </Suspense>
        )}
      </LoadedWithWarning>
    </div>
  );
}

/**
 * The turnover keeps two decimals because it can be a small number, while the days are rounded to
 * whole ones: 12.4 becomes 12, and 12.5 becomes 13.
 */
const Turnover = ({ turnover, daysToSell }: StockTurnover) => (
  <>
    <p className="text-brand text-2xl font-bold">{formatDecimal(turnover, 2)}x / mês</p>
    <p className="text-muted text-sm">Número de vezes que o estoque de sistema rodou completo no período.</p>
    <p className="border-line mt-3 flex justify-between border-t pt-3 text-sm">
      Tempo médio p/ vender: <strong>{Math.round(daysToSell)} dias</strong>
    </p>
  </>
);

/**
 * A long name is cut off, so the title attribute holds it in full. The cut needs min-w-0 on the
 * item, as a grid item otherwise grows to fit its content.
 */
const Shortage = ({ productName, currentStock, stockUnit, suggestedQuantity }: ReplenishmentSuggestion) => (
  <li className="bg-sunken min-w-0 rounded-lg px-4 py-3">
    <p className="truncate font-semibold" title={productName}>
      {productName}
    </p>
    <p className="text-danger text-lg font-bold">
      {formatDecimal(currentStock)} {stockUnit}
    </p>
    <p className="text-muted text-sm">Sug: +{formatDecimal(suggestedQuantity)}</p>
  </li>
);
