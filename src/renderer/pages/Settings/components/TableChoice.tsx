/*
 * Lets the user select dining tables, one by one or all at once, and shows how many are selected.
 * The parent owns the selection: a click builds a new set and passes it to `onChange`, and the
 * buttons change when the parent passes that set back as `chosen`.
 */
import { cn } from '@renderer/lib/cn';
import { Button } from '@renderer/ui';
import type { DiningTable } from '@shared/types/records';

interface TableChoiceProps {
  tables: readonly DiningTable[];
  /** The ids of the selected tables. */
  chosen: ReadonlySet<number>;
  onChange: (chosen: Set<number>) => void;
}

export function TableChoice({ tables, chosen, onChange }: TableChoiceProps) {
  function toggle(id: number) {
    // Works on a copy, because the parent holds `chosen` as React state, and a changed set with
    // the same identity wouldn't cause a new render.
    const next = new Set(chosen);
    // `delete` returns true if the id was in the set, so one call both tests and removes. With 1
    // and 2 selected, a click on 2 leaves 1, and a click on 3 gives 1, 2 and 3.
    if (!next.delete(id)) next.add(id);
    onChange(next);
  }

  return (
    <section aria-labelledby="table-choice">
      <div className="mb-2 flex flex-wrap items-center gap-1">
        <h3 id="table-choice" className="mr-auto font-semibold">
          Selecionar Mesas ({chosen.size} de {tables.length})
        </h3>
        <Button size="sm" variant="ghost" onClick={() => onChange(new Set(tables.map(({ id }) => id)))}>
          Todas
        </Button>
        <Button size="sm" variant="ghost" onClick={() => onChange(new Set())}>
          Nenhuma
        </Button>
      </div>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(3rem,1fr))] gap-1.5">
        {tables.map(({ id, number }) => (
          <button
            key={id}
            type="button"
            aria-pressed={chosen.has(id)}
            onClick={() => toggle(id)}
            className={cn(
              'border-line-strong hover:bg-sunken h-11 rounded-md border font-semibold select-none',
              chosen.has(id) && 'border-brand bg-brand text-on-brand hover:bg-brand-strong',
            )}
          >
            {number}
          </button>
        ))}
      </div>
    </section>
  );
}
