/*
 * Shows the result of a period as three figures, two columns of categories and a footer with the
 * net result. `OverviewTab` requests the data and passes the answer to `Statement`, which only
 * displays it and can export it. `Side` draws one column, and `WithoutPayout` adds a notice about
 * online sales that the result leaves out. The figures arrive ready-made; the only sums made here
 * are the bar widths and the total in that notice.
 */
import { SOURCE_NAMES } from '@renderer/components/Orders/order-labels';
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { cn, formatCurrency, isDesktop, orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Metric, toast } from '@renderer/ui';
import type { FinancialEntries, StatementLine } from '@shared/channels/financial';
import type { ReportPeriod } from '@shared/channels/reports';
import { IpcChannel } from '@shared/types/ipc.types';
import { formatDay } from '@shared/utils/dates';
import { sumMoney } from '@shared/utils/money';
import { ArrowDownLeft, ArrowUpRight, FileText, TrendingDown, TrendingUp } from 'lucide-react';
import { useNavigate } from 'react-router';

import { tabPath } from '../../Settings/tab-path';

/** The income statement of a period: income and expenses by category. */
export function OverviewTab({ period }: { period: ReportPeriod }) {
  // `limit: 0` requests only the sums, without the entries.
  const entries = useRequest(IpcChannel.FINANCIAL_GET_RECORDS, [{ ...period, limit: 0 }], {
    reloadOn: ['financial:updated'],
  });
  return (
    <LoadedWithWarning request={entries} failure="Erro ao carregar dados financeiros">
      {(answer) => <Statement period={period} {...answer} />}
    </LoadedWithWarning>
  );
}

/**
 * The parts of the answer that the statement needs, typed from `FinancialEntries` so that a change
 * to the channel's types shows up here. The period is added because the heading and the export
 * need its dates.
 */
type StatementProps = Pick<FinancialEntries, 'dreData' | 'totals' | 'withoutPayout'> & { period: ReportPeriod };

/**
 * Lays out the loaded statement. The figures at the top and the net result in the footer come from
 * `totals`, while the two columns use the lines and sums in `dreData`.
 */
function Statement({ period, dreData, totals, withoutPayout }: StatementProps) {
  const { invoke } = useIpc();
  const { totalReceivables, totalPayables, netBalance } = totals;
  // Zero counts as a profit: a balance of 0 gets the upward arrow and the neutral color, and only
  // a balance below 0 turns red.
  const isProfit = netBalance >= 0;

  // Exports the figures that are on the screen. They are sent along with the request, so the
  // exported page is based on the same answer that the user is looking at, even if the books have
  // changed since.
  async function exportStatement() {
    // The dates and the totals are spread into the top level of the request, while `dreData` stays
    // nested.
    const request = invoke(IpcChannel.FINANCIAL_EXPORT_DRE, { dreData, ...period, ...totals });
    const page = await orToast(request, 'Erro ao exportar DRE');
    // Without a page there is nothing to report as saved. `orToast` was given the error message,
    // so no other message is shown here.
    if (!page) return;
    // If the page was opened, the user is told to print it from the browser. Otherwise the message
    // gives the file's path, so that the user can find it.
    const description = page.isOpen ? 'Abrindo no navegador para imprimir como PDF...' : `Salvo em: ${page.filePath}`;
    toast.success('DRE exportado!', { description });
  }

  // The third figure has its own dark theme, so `text-ink` is set on the same element to take its
  // color from that theme. The notice about sales without a payout appears only if there are such
  // sales.
  return (
    <div className="space-y-5">
      <div className="grid gap-4 md:grid-cols-3">
        <Metric
          label="Total Receitas"
          value={<span className="text-success">{formatCurrency(totalReceivables)}</span>}
          hint="Entradas brutas no período"
          icon={ArrowDownLeft}
          tone="success"
        />
        <Metric
          label="Total Despesas"
          value={<span className="text-danger">{formatCurrency(totalPayables)}</span>}
          hint="Saídas e custos operacionais"
          icon={ArrowUpRight}
          tone="danger"
        />
        <div data-theme="dark" className="text-ink">
          <Metric
            label="Lucro / Prejuízo"
            value={<span className={cn(!isProfit && 'text-danger')}>{formatCurrency(netBalance)}</span>}
            hint="Resultado líquido do exercício"
            icon={isProfit ? TrendingUp : TrendingDown}
            tone={isProfit ? 'brand' : 'danger'}
          />
        </div>
      </div>

      <section aria-labelledby="statement" className="border-line bg-surface overflow-hidden rounded-lg border">
        <header className="border-line flex flex-wrap items-center justify-between gap-3 border-b px-5 py-4">
          <div>
            <h2 id="statement" className="text-lg font-bold">
              DRE - Demonstrativo de Resultado
            </h2>
            <p className="text-muted text-sm">Consolidado por Categoria</p>
          </div>
          <p className="font-semibold">
            {formatDay(period.startDate)} à {formatDay(period.endDate)}
          </p>
        </header>
        <div className="divide-line grid max-md:divide-y md:grid-cols-2 md:divide-x">
          <Side
            title="Receitas Operacionais"
            lines={dreData.revenues}
            none="Nenhuma receita no período"
            totalLabel="Total Receitas"
            total={dreData.totalRevenues}
            text="text-success"
            bar="bg-success"
          />
          <Side
            title="Custos e Despesas"
            lines={dreData.expenses}
            none="Nenhuma despesa no período"
            totalLabel="Total Despesas"
            total={dreData.totalExpenses}
            text="text-danger"
            bar="bg-danger"
          />
        </div>
        <footer className="border-line bg-sunken flex flex-wrap items-center justify-between gap-4 border-t px-5 py-4">
          <div className={cn('flex items-center gap-3', isProfit ? 'tint-success' : 'tint-danger')}>
            <span className="tinted flex size-11 items-center justify-center rounded-md border">
              <TrendingUp aria-hidden className={cn('size-5', !isProfit && 'rotate-180')} />
            </span>
            <p>
              <span className="text-muted block text-sm">Resultado Líquido</span>
              <strong className="text-xl text-(--tint)">{formatCurrency(netBalance)}</strong>
            </p>
          </div>
          {/* Hidden in browsers on other devices, because the file is saved on the computer that runs ZarnFood. */}
          {isDesktop() && (
            <Button variant="primary" icon={FileText} onClick={exportStatement}>
              Exportar DRE
            </Button>
          )}
        </footer>
        {withoutPayout.length > 0 && <WithoutPayout sales={withoutPayout} />}
      </section>
    </div>
  );
}

/**
 * Tells how much money from orders paid online is missing from the result, and links to the
 * settings for each source. The amount is one sum for all sources: with 120.00 from one and 80.00
 * from another, it shows 200.00 and two buttons.
 */
function WithoutPayout({ sales }: { sales: FinancialEntries['withoutPayout'] }) {
  const navigate = useNavigate();
  // `source` is the React key of the buttons, so `sales` must have at most one item per source.
  // `void` marks the promise that `navigate` may return as deliberately not awaited.
  return (
    <div className="border-line flex flex-wrap items-center gap-x-4 gap-y-2 border-t px-5 py-3">
      <p className="min-w-0 flex-1 basis-80">
        Fora do resultado: <strong>{formatCurrency(sumMoney(sales.map(({ total }) => total)))}</strong> de pedidos pagos
        online. Os próximos repasses são lançados automaticamente se estiver ativo:
      </p>
      {sales.map(({ source }) => (
        <Button key={source} size="sm" onClick={() => void navigate(tabPath(SOURCE_NAMES[source]!))}>
          Contas a Receber Automático: {SOURCE_NAMES[source]}
        </Button>
      ))}
    </div>
  );
}

/**
 * What differs between the income and the expenses column. Both share one layout, so a change to
 * `Side` affects both.
 */
interface SideProps {
  title: string;
  lines: StatementLine[];
  /**
   * Shown instead of lines if the period has none. The total below is still shown.
   */
  none: string;
  totalLabel: string;
  /**
   * The sum that the column ends with, and also the 100% for the bars of its lines.
   */
  total: number;
  text: string;
  /**
   * The class for the bar's background. It is separate from `text` and written out in full by the
   * caller, because Tailwind finds class names by scanning the source and would miss one put
   * together at runtime.
   */
  bar: string;
}

/**
 * Draws one column of the statement: a line for each category, in the order received, and the
 * total at the bottom.
 */
function Side({ title, lines, none, totalLabel, total, text, bar }: SideProps) {
  // Each bar shows the line's share of the total: 250 of 1000 gives a width of 25%. A negative
  // share, such as -50 of 1000, becomes 0%, because CSS rejects negative widths. The bars are
  // hidden from screen readers, which get the amounts as text. `mt-auto` pushes the total down, so
  // that the totals of both columns line up even if one has fewer lines.
  return (
    <section className="flex min-w-0 flex-col p-5">
      <h3 className={cn('mb-3 font-bold', text)}>{title}</h3>
      {lines.length === 0 && <p className="text-muted py-6 text-center">{none}</p>}
      <ul className="mb-4 space-y-2.5">
        {lines.map((line) => (
          <li key={line.id} className="flex items-center gap-3">
            <span className="min-w-0 flex-1 truncate" title={line.name}>
              {line.name}
            </span>
            <span aria-hidden className="bg-ink/10 h-2 w-20 shrink-0 overflow-hidden rounded-full max-sm:hidden">
              <span
                className={cn('block h-full', bar)}
                style={{ width: `${Math.max(0, (line.total / total) * 100)}%` }}
              />
            </span>
            <span className="min-w-32 text-right font-semibold">{formatCurrency(line.total)}</span>
          </li>
        ))}
      </ul>
      <p className="border-line mt-auto flex justify-between gap-3 border-t pt-3 font-bold">
        {totalLabel}
        <span className={text}>{formatCurrency(total)}</span>
      </p>
    </section>
  );
}
