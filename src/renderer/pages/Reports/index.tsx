/*
 * Shows one report at a time, for the chosen tab and period, and lets staff open and edit an order
 * from it. The tab and the period decide what is read; the report's `read` function returns
 * finished content, which is displayed as it is. The opened order and a pending question are kept
 * here, beside the tabs, because the order actions change both and then reload the report.
 */
import type { ShownOrder } from '@renderer/components/Orders/order-details';
import { OrderModal } from '@renderer/components/Orders/OrderModal';
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { isDesktop, orThrow, orToast, useIpc, useLoad } from '@renderer/lib';
import { today } from '@renderer/lib/periods';
import { QuestionDialog } from '@renderer/pages/Orders/components/QuestionDialog';
import { createOrderActions, type Question } from '@renderer/pages/Orders/order-actions';
import { PageHeader, Tabs, toast } from '@renderer/ui';
import type { ReportPeriod, ReportType } from '@shared/channels/reports';
import { REPORT_TYPES } from '@shared/channels/reports';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { ReportToolbar } from './components/ReportToolbar';
import { REPORTS, type ReportTools } from './reports';

/**
 * The tabs follow the sequence of REPORT_TYPES, while their labels and icons come from REPORTS.
 */
const TABS = REPORT_TYPES.map((value) => ({ value, label: REPORTS[value].label, icon: REPORTS[value].icon }));

export default function ReportsPage() {
  const { invoke } = useIpc();
  const [tab, setTab] = useState<ReportType>('resumo');
  const [period, setPeriod] = useState<ReportPeriod>(() => ({ startDate: today(), endDate: today() }));
  const [order, setOrder] = useState<ShownOrder | null>(null);
  const [question, setQuestion] = useState<Question | null>(null);

  const tools: ReportTools = {
    // A refused request must reject here, because the reports use the result without checking it.
    // The cast is needed since TypeScript can't match the generic result to the channel's type.
    ask: (channel, ...args) => orThrow(invoke(channel, ...args)) as never,
    // If the order can't be read, a message says so and no dialog opens.
    async openOrder({ id }) {
      const details = await orToast(invoke(IpcChannel.ORDERS_GET, id), 'Erro ao abrir o pedido');
      if (details) setOrder(details);
    },
  };
  // The reader gets tab and period as arguments, so a result belongs to the values it was
  // requested with.
  const report = useLoad('relatório', [tab, period], (type: ReportType, days: ReportPeriod) =>
    REPORTS[type].read(tools, days),
  );
  // The actions work on this page's state: they can replace or close the shown order through
  // `setOrder` and open the question dialog through `setQuestion`.
  const orderActions = createOrderActions({
    invoke,
    reload: report.reload,
    setDetails: setOrder,
    ask: setQuestion,
  });

  // Exports the current tab for the chosen period. The success message needs the saved file's
  // path; without one it isn't shown.
  async function exportReport() {
    const request = invoke(IpcChannel.REPORTS_EXPORT_CSV, { ...period, type: tab });
    const path = await orToast(request, 'Erro ao exportar CSV');
    if (path) toast.success('Relatório exportado com sucesso!', { description: `Salvo em: ${path}` });
  }

  return (
    <>
      <PageHeader
        title="Relatórios & Inteligência"
        description="Acompanhe o desempenho do seu negócio em tempo real"
        actions={
          <ReportToolbar
            period={period}
            onChange={setPeriod}
            loading={report.loading}
            onReload={report.reload}
            onExport={isDesktop() ? exportReport : undefined}
          />
        }
      />
      <Tabs label="Relatórios" tabs={TABS} value={tab} onChange={setTab}>
        {tab === 'resumo' && !isToday(period) && (
          <p className="text-muted mb-4">
            Estes são os números de hoje. O período escolhido vale para as outras abas e para a exportação.
          </p>
        )}
        <LoadedWithWarning request={report} failure="Erro ao carregar dados do relatório">
          {(content) => content}
        </LoadedWithWarning>
      </Tabs>
      {order && (
        <OrderModal
          order={order}
          onClose={() => setOrder(null)}
          onUpdateStatus={() => orderActions.pressCardButton(order)}
          onCancel={(reason) => orderActions.cancel(order, reason)}
        />
      )}
      {question && <QuestionDialog question={question} actions={orderActions} onClose={() => setQuestion(null)} />}
    </>
  );
}

/**
 * The "resumo" tab reads its numbers without a period, so the page explains this as soon as the
 * chosen days aren't exactly today.
 */
const isToday = ({ startDate, endDate }: ReportPeriod) => startDate === today() && endDate === today();
