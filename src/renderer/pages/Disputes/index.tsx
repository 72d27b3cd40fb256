import { cn } from '@renderer/lib/cn';
import { useNow } from '@renderer/lib/useNow';
import { EmptyState, IconButton, SearchInput } from '@renderer/ui';
import { MessagesSquare, RotateCw } from 'lucide-react';
import { useMemo, useState } from 'react';

import { DisputeDetail } from './components/DisputeDetail';
import { DisputeList } from './components/DisputeList';
import { filterDisputes } from './dispute-lists';
import { useDisputes } from './useDisputes';

/** The page with the customers' disputes at iFood and 99Food, where staff answer them. */
export default function DisputesPage() {
  const { disputes, refresh, ...reading } = useDisputes();
  const [search, setSearch] = useState('');
  const [isHistory, setIsHistory] = useState(false);
  /** The id of the open dispute. Null if none is open. Undefined if the page may open the first one automatically. */
  const [chosenId, setChosenId] = useState<number | null>();
  const now = useNow();

  const shown = useMemo(() => filterDisputes(disputes, { search, isHistory }, now), [disputes, search, isHistory, now]);
  const selected = shown.find(({ id }) => id === chosenId);

  // If no dispute is chosen yet, open the first one. Not in a narrow window, where it would hide the list.
  if (chosenId === undefined && shown[0] && !isHistory && isWide()) setChosenId(shown[0].id);
  // Lets the next dispute open by itself, but only once the list is empty. Otherwise another dispute could replace the
  // one staff were answering.
  if (chosenId != null && shown.length === 0 && !search) setChosenId(undefined);

  function changeView() {
    setIsHistory(!isHistory);
    setChosenId(isHistory ? undefined : null);
  }

  return (
    <div className="flex h-full min-h-120 flex-col gap-4">
      <header className={cn('flex flex-wrap items-center gap-3', selected && 'max-lg:hidden')}>
        <div className="mr-auto">
          <h1 className="text-2xl font-bold tracking-tight">
            Negociações <span className="text-success text-sm font-semibold tracking-normal">Online</span>
          </h1>
          <p className="text-muted">Gestão de Cancelamentos e Problemas</p>
        </div>
        <div className="min-w-0 flex-1 basis-64 sm:max-w-96">
          <SearchInput label="Buscar por pedido ou mensagem..." value={search} onChange={setSearch} />
        </div>
        <IconButton icon={RotateCw} label="Atualizar" variant="secondary" onClick={refresh} />
      </header>

      <div className="flex min-h-0 flex-1 gap-4">
        <DisputeList
          {...reading}
          disputes={shown}
          selectedId={selected?.id}
          isHistory={isHistory}
          isSearched={search.trim() !== ''}
          onSelect={setChosenId}
          onChangeView={changeView}
          onRetry={refresh}
          className={cn('lg:w-84 2xl:w-96', selected && 'max-lg:hidden')}
        />
        <section
          aria-label="Detalhes da negociação"
          className={cn(
            'flex min-w-0 flex-1 flex-col overflow-hidden rounded-lg border border-line bg-surface',
            !selected && 'max-lg:hidden',
          )}
        >
          {selected ? (
            <DisputeDetail
              key={selected.id}
              disputeId={selected.id}
              onUpdated={refresh}
              onClose={() => setChosenId(null)}
            />
          ) : (
            <EmptyState
              icon={MessagesSquare}
              title="Seleção de Negociação"
              description="Escolha uma disputa na lista lateral para visualizar os detalhes, evidências e tomar uma ação."
              className="flex-1"
            />
          )}
        </section>
      </div>
    </div>
  );
}

/** True if the window is wide enough to show a dispute beside the list. Same width as Tailwind's `lg`. */
const isWide = () => matchMedia('(width >= 64rem)').matches;
