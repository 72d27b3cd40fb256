/*
 * Builds the finance page: a header, four tabs and the content of the open tab. The query
 * parameter `tab` chooses the tab, and the period lives in this component's state, which hands the
 * same object to the overview and payables tabs. Switching between tabs therefore keeps the chosen
 * period.
 */
import { monthOf, today } from '@renderer/lib/periods';
import { PageHeader, Tabs } from '@renderer/ui';
import type { ReportPeriod } from '@shared/channels/reports';
import { ChartPie, HandCoins, ListTree, Wallet } from 'lucide-react';
import { useState } from 'react';
import { useSearchParams } from 'react-router';

import { CashControlPage } from '../CashControl';
import { PeriodFilter } from './components/PeriodFilter';
import { CategoriesTab } from './tabs/CategoriesTab';
import { OverviewTab } from './tabs/OverviewTab';
import { PayablesTab } from './tabs/PayablesTab';

const TABS = [
  { value: 'overview', label: 'DRE / Visão Geral', icon: ChartPie },
  { value: 'cash', label: 'Conferência de Caixa', icon: Wallet },
  { value: 'payables', label: 'Lançamentos & Repasses', icon: HandCoins },
  { value: 'categories', label: 'Plano de Contas', icon: ListTree },
] as const;

/** The page with the restaurant's books. The URL contains the open tab, so that other pages can link to it. */
export default function FinancialPage() {
  const [query, setQuery] = useSearchParams();
  // A missing or unknown value falls back to the overview: `?tab=abc` matches no entry in `TABS`,
  // so `find` returns undefined.
  const tab = TABS.find(({ value }) => value === query.get('tab'))?.value ?? 'overview';
  const [period, setPeriod] = useState<ReportPeriod>(() => monthOf(today()));
  const dependsOnPeriod = tab === 'overview' || tab === 'payables';

  // `replace` keeps tab changes out of the browser's history, so going back leaves the page
  // instead of stepping through tabs. The new query holds `tab` alone; other parameters are
  // dropped.
  return (
    <div className="flex flex-col lg:h-full">
      <PageHeader
        title="Gestão Financeira"
        description="Controle de repasses, despesas e fluxo de caixa"
        actions={dependsOnPeriod && <PeriodFilter shown={period} onApply={setPeriod} />}
      />
      <Tabs
        label="Financeiro"
        tabs={TABS}
        value={tab}
        onChange={(value) => setQuery({ tab: value }, { replace: true })}
        className="lg:min-h-0 lg:flex-1"
      >
        {tab === 'overview' && <OverviewTab period={period} />}
        {tab === 'cash' && <CashControlPage />}
        {tab === 'payables' && <PayablesTab period={period} />}
        {tab === 'categories' && <CategoriesTab />}
      </Tabs>
    </div>
  );
}
