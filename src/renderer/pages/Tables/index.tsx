/*
 * Loads the tables and shows them as a filterable grid or as an editable floor map, with the bill
 * of the chosen table on top. The page component handles loading and the case without tables, and
 * `DiningRoom` holds the view, the filters and the open table. Card presses, map presses and
 * answered calls go through one function, `choose`, which does nothing while the map is being
 * edited. Changes made in an open bill lead to a reload of both the list and that table, because
 * the two are held separately.
 */
import { type RequestState, useRequest } from '@renderer/lib';
import { useMayManage } from '@renderer/lib/useMayManage';
import { tabPath } from '@renderer/pages/Settings/tab-path';
import { type TableCall, useTableCallStore } from '@renderer/stores/table-call-store';
import { Button, EmptyState, IconButton, Loaded, LoadingScreen, SegmentedControl } from '@renderer/ui';
import type { TableSummary } from '@shared/channels/tables';
import { IpcChannel } from '@shared/types/ipc.types';
import { LayoutGrid, Map, RefreshCw, Settings2, Utensils } from 'lucide-react';
import { useCallback, useState } from 'react';
import { useNavigate } from 'react-router';

import { CallBanner } from './components/CallBanner';
import { LayoutActions } from './components/LayoutActions';
import { OpenTable } from './components/OpenTable';
import { TableCard } from './components/TableCard';
import { TableFilters } from './components/TableFilters';
import { TableMapView } from './components/TableMapView';
import { arrange } from './floor-plan';
import { describeTables, filterTables, UNFILTERED } from './table-filters';
import { useCalledTable } from './useCalledTable';
import { useFloorLayout } from './useFloorLayout';
import { useNumberKeys } from './useNumberKeys';
import { useOpenTable } from './useOpenTable';
import { useTables } from './useTables';

/** The page with all tables, as a grid or as a floor map. Pressing a table opens its bill. */
export default function TablesPage() {
  const navigate = useNavigate();
  const layout = useFloorLayout();
  const request = useTables(layout.isEditing);
  // Undefined if the user may not manage the tables. Both places that offer the settings test for
  // this value, so the buttons disappear along with the function.
  const configure = useMayManage() ? () => void navigate(tabPath('Mesas')) : undefined;
  return (
    <Loaded request={request} skeleton={<LoadingScreen />}>
      {(tables) =>
        tables.length > 0 ? (
          <DiningRoom tables={tables} reload={request.reload} layout={layout} onConfigure={configure} />
        ) : (
          <EmptyState
            icon={Utensils}
            title="Nenhuma Mesa Configurada"
            description="Configure as mesas do seu restaurante para começar a usar a gestão de salão."
            action={
              configure && (
                <Button variant="primary" onClick={configure}>
                  Configurar Mesas
                </Button>
              )
            }
          />
        )
      }
    </Loaded>
  );
}

/**
 * `as const` keeps the values literal, so the type of the `view` state can be derived from this
 * list as "grid" or "map".
 */
const VIEWS = [
  { value: 'grid', label: 'Grade', icon: LayoutGrid },
  { value: 'map', label: 'Mapa', icon: Map },
] as const;

interface DiningRoomProps {
  tables: TableSummary[];
  reload: RequestState<unknown>['reload'];
  layout: ReturnType<typeof useFloorLayout>;
  /** Opens the settings of the tables. Missing if the signed-in user may not change them. */
  onConfigure?: () => void;
}

/**
 * Rendered only with at least one table. The filters apply to the grid alone; the map and the
 * automatic arrangement work with the full list.
 */
function DiningRoom({ tables, reload, layout, onConfigure }: DiningRoomProps) {
  // Needed here only for the service fee, which counts as 0 until the data has arrived.
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] });
  const { table: openTable, open, close } = useOpenTable();
  const [view, setView] = useState<(typeof VIEWS)[number]['value']>('grid');
  const [filters, setFilters] = useState(UNFILTERED);

  const { isEditing } = layout;
  // `isEditing ||` skips `open` during editing, where a press belongs to dragging. `useCallback`
  // keeps the function the same between renders until `isEditing` or `open` changes, since it is
  // also passed to `useCalledTable`.
  const choose = useCallback(({ id }: TableSummary) => void (isEditing || open(id)), [isEditing, open]);
  useCalledTable(tables, choose);
  useNumberKeys();

  // A call carries the table number as text, so the number from the list is converted before
  // comparing; 12 and "12" would never be strictly equal. The call is acknowledged even if no
  // table has that number, for example because it was removed.
  function answer({ id, tableNumber }: TableCall) {
    const table = tables.find(({ number }) => String(number) === tableNumber);
    if (table) choose(table);
    useTableCallStore.getState().acknowledgeCall(id);
  }

  /** Ends editing the map. Positions that weren't saved are lost. */
  async function stopEditing() {
    // Awaiting the reload first means that the list is up to date by the time the layout leaves
    // editing. In the opposite order, the map could briefly show positions from before the reload.
    await reload();
    layout.leave();
  }

  function refresh() {
    if (isEditing) layout.start();
    return reload();
  }

  // On the map, positions in `layout.moved` override those from the list; a table without an entry
  // spreads undefined, which changes nothing. The `key` on the open table remounts its dialogs
  // when another table is opened, so no state carries over from the previous one.
  return (
    <div className="flex h-full flex-col gap-3">
      <header className="flex flex-wrap items-center gap-2 max-sm:gap-x-1">
        <div className="min-w-60 flex-1">
          <h1 className="text-2xl font-bold tracking-tight">Gestão de Salão</h1>
          <p className="text-muted text-sm">{describeTables(tables)}</p>
        </div>
        {view === 'grid' ? (
          <TableFilters tables={tables} filters={filters} onChange={setFilters} />
        ) : (
          <LayoutActions layout={layout} onArrange={() => layout.move(arrange(tables))} onStop={stopEditing} />
        )}
        <SegmentedControl
          label="Visualização"
          segments={VIEWS}
          value={view}
          onChange={(chosen) => {
            // The view changes at once and editing ends afterwards, without being awaited. Editing
            // can't go on in the grid, since the layout controls are rendered only beside the map.
            setView(chosen);
            if (isEditing) void stopEditing();
          }}
        />
        <IconButton icon={RefreshCw} label="Atualizar" onClick={refresh} />
        {onConfigure && <IconButton icon={Settings2} label="Configurar mesas" onClick={onConfigure} />}
      </header>

      <CallBanner onAnswer={answer} />

      {view === 'map' ? (
        <TableMapView
          tables={tables.map((table) => ({ ...table, ...layout.moved[table.id] }))}
          selectedId={openTable?.id}
          onSelect={choose}
          onMove={(id, position) => layout.move({ [id]: position })}
          isEditing={isEditing}
        />
      ) : (
        // The padding leaves room for the focus ring around the outer cards.
        <div
          data-tiles
          className="-m-1 grid min-h-0 auto-rows-min grid-cols-[repeat(auto-fill,minmax(clamp(6.5rem,8vw,9rem),1fr))] gap-2 overflow-y-auto p-1"
        >
          {filterTables(tables, filters).map((table) => (
            <TableCard
              key={table.id}
              table={table}
              selected={table.id === openTable?.id}
              onClick={() => choose(table)}
            />
          ))}
        </div>
      )}

      {openTable && (
        <OpenTable
          key={openTable.id}
          table={openTable}
          tables={tables}
          serviceFeePercent={restaurant.data?.serviceFeePercent ?? 0}
          onChanged={() => Promise.all([reload(), open(openTable.id)])}
          onLeave={() => {
            // Closing first removes the bill immediately, and the list then refreshes in the
            // background.
            close();
            void reload();
          }}
        />
      )}
    </div>
  );
}
