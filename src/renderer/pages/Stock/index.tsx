/*
 * Lays out the stock page: a header with the module's status and a link to its settings, and below
 * it six tabs. Only the selected tab is mounted, so state kept inside a tab is lost on a switch.
 * What must survive is held here and passed down with a setter, while the dashboard, analytics and
 * balance tabs get no props at all.
 */
import { useRequest } from '@renderer/lib';
import { tabPath } from '@renderer/pages/Settings/tab-path';
import { Badge, Button, PageHeader, Tabs } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { Boxes, ChartNoAxesCombined, LayoutDashboard, Scale, ScrollText, Settings, ShoppingCart } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';

import { EMPTY_ENTRY } from './components/QuickEntry';
import type { InventoryFilters } from './inventory-filters';
import { AnalyticsTab } from './tabs/AnalyticsTab';
import { BalanceTab } from './tabs/BalanceTab';
import { InventoryTab } from './tabs/InventoryTab';
import { type MovementChoice, MovementsTab } from './tabs/MovementsTab';
import { PurchasesTab, type PurchasesView } from './tabs/PurchasesTab';
import { StockDashboardTab } from './tabs/StockDashboardTab';

/**
 * The literal values form the type of the tab state. A new entry also needs its own condition in
 * the markup below; without one, its tab opens with no content.
 */
const TABS = [
  { value: 'dashboard', label: 'Dashboard', icon: LayoutDashboard },
  { value: 'inventory', label: 'Inventário', icon: Boxes },
  { value: 'purchases', label: 'Compras & Fornecedores', icon: ShoppingCart },
  { value: 'movements', label: 'Movimentações', icon: ScrollText },
  { value: 'analytics', label: 'Análises & ABC', icon: ChartNoAxesCombined },
  { value: 'balance', label: 'Balanço Físico', icon: Scale },
] as const;

/**
 * The stock page. It holds the filters and half-typed entries of its tabs, so that they stay when staff change tabs.
 */
export default function StockPage() {
  const navigate = useNavigate();
  // Undefined until the settings have arrived, and the badge then shows the same as for a disabled
  // module. The request runs again on stock events.
  const isEnabled = useRequest(IpcChannel.STOCK_GET_SETTINGS, [], { reloadOn: ['stock:updated'] }).data?.stock_enabled;
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('dashboard');
  // The inventory tab sends only the fields that change, and they are merged over these. A change
  // of { search: 'sal' } keeps the part, category and level.
  const [filters, setFilters] = useState<InventoryFilters>({
    part: 'ingredients',
    search: '',
    categoryId: null,
    level: null,
  });
  // Remembers which view of the purchases tab was open, separately from the selected tab, so
  // coming back leads to the same view.
  const [purchasesView, setPurchasesView] = useState<PurchasesView>('orders');
  // Starts from the shared empty entry, and the purchases tab replaces it through the setter.
  const [quickEntry, setQuickEntry] = useState(EMPTY_ENTRY);
  // Product, type and page are one object, so the movements tab can set a filter and go back to
  // page 1 in a single update.
  const [movements, setMovements] = useState<MovementChoice>({ productId: null, type: null, page: 1 });

  return (
    <div className="flex flex-col lg:h-full">
      <PageHeader
        title="Módulo de Gestão de Estoque"
        description="Controle de insumos, ficha técnica, cotações, pedidos de compra, NF-e e giro de estoque."
        actions={
          <>
            <Badge tone={isEnabled ? 'success' : 'danger'}>{isEnabled ? 'Módulo Ativo' : 'Módulo Inativo'}</Badge>
            <Button icon={Settings} title="Configurações de Estoque" onClick={() => void navigate(tabPath('Estoque'))}>
              Configurações
            </Button>
          </>
        }
      />
      <Tabs label="Estoque" tabs={TABS} value={tab} onChange={setTab} className="lg:min-h-0 lg:flex-1">
        {tab === 'dashboard' && <StockDashboardTab />}
        {tab === 'inventory' && (
          <InventoryTab filters={filters} onFilter={(change) => setFilters({ ...filters, ...change })} />
        )}
        {tab === 'purchases' && (
          <PurchasesTab
            view={purchasesView}
            onChangeView={setPurchasesView}
            quickEntry={quickEntry}
            onChangeQuickEntry={setQuickEntry}
          />
        )}
        {tab === 'movements' && <MovementsTab choice={movements} onChoose={setMovements} />}
        {tab === 'analytics' && <AnalyticsTab />}
        {tab === 'balance' && <BalanceTab />}
      </Tabs>
    </div>
  );
}
