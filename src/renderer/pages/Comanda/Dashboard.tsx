/*
 * Shows the signed-in waiter all tables as tiles, with a count of the occupied ones. The tables
 * come from `useAnswer`, which is asked to repeat the request at a fixed interval, and the refresh
 * button calls its `reload` in between. The waiter's name is read from the stored browser session
 * rather than requested. Signing out clears that session and leaves the page.
 */
import { browserSession } from '@renderer/lib/browser-session';
import { isRecord, parseJson } from '@shared/utils/json';
import { History, LayoutGrid, LogOut, type LucideIcon, RefreshCw, UserRound } from 'lucide-react';

import { warnOfUnsentCarts } from './carts';
import { PressableIcon } from './components/PressableIcon';
import { Loading } from './components/Spinner';
import { TableTile } from './components/TableTile';
import { leave } from './navigation';
import { useAnswer } from './useAnswer';

/**
 * In milliseconds, so 10 seconds.
 */
const REFRESHED_EVERY = 10_000;

export function WaiterDashboardPage() {
  const { answer: tables, loading, reload } = useAnswer('GET /tables', { everyMs: REFRESHED_EVERY });
  const name = waiterName();
  // Counts only tables with the status `occupied`, so a table being cleaned is left out. Shows 0
  // until the first answer arrives.
  const occupied = tables?.filter(({ status }) => status === 'occupied').length ?? 0;

  // The session must be forgotten before leaving: the login page enters the app again straight
  // away if it still finds a token.
  function signOut() {
    browserSession.forget();
    leave();
    warnOfUnsentCarts();
  }

  return (
    <div className="flex h-full flex-col">
      <header className="bg-surface border-line flex min-h-16 shrink-0 items-center gap-3 border-b pr-2 pl-4">
        <span
          aria-hidden
          className="bg-brand text-on-brand flex size-10 shrink-0 items-center justify-center rounded-full text-lg font-bold"
        >
          {name.charAt(0).toUpperCase()}
        </span>
        <div className="min-w-0 flex-1 leading-tight">
          <p className="truncate font-bold">{name}</p>
          <p className="text-muted text-sm">Garçom Ativo</p>
        </div>
        <PressableIcon icon={RefreshCw} label="Atualizar" onPress={() => void reload()} spinning={loading} />
        <PressableIcon icon={LogOut} label="Sair" onPress={signOut} />
      </header>

      <main className="min-h-0 flex-1 overflow-y-auto p-3">
        <div className="mb-3 flex items-baseline justify-between gap-3 px-1">
          <h1 className="text-xl font-bold">Salão / Mesas</h1>
          <p className="text-muted font-semibold">{occupied} Ocupadas</p>
        </div>
        {!tables && <Loading />}
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(6.5rem,1fr))] gap-2.5">
          {tables?.map((table) => (
            <TableTile key={table.id} table={table} />
          ))}
        </ul>
      </main>

      <nav aria-label="Principal" className="bg-surface border-line grid shrink-0 grid-cols-3 border-t">
        <Entry icon={LayoutGrid} label="Mesas" isCurrent />
        <Entry icon={History} label="Histórico" />
        <Entry icon={UserRound} label="Perfil" />
      </nav>
    </div>
  );
}

/**
 * The stored user is text, so its shape is checked before use. Anything other than a record with a
 * non-empty string as `name` gives "Garçom". The result is therefore never empty, which the header
 * relies on when it takes the first letter for the round badge.
 */
function waiterName(): string {
  const user = parseJson(browserSession.user());
  return isRecord(user) && typeof user.name === 'string' && user.name ? user.name : 'Garçom';
}

/**
 * The colour class matches the mere presence of `aria-current`, so entries that aren't current
 * pass undefined to leave the attribute out. They are disabled as well.
 */
function Entry({ icon: Icon, label, isCurrent = false }: { icon: LucideIcon; label: string; isCurrent?: boolean }) {
  return (
    <button
      type="button"
      disabled={!isCurrent}
      aria-current={isCurrent ? 'page' : undefined}
      className="aria-[current]:text-brand text-muted flex h-15 flex-col items-center justify-center gap-0.5 text-sm font-semibold disabled:opacity-45"
    >
      <Icon aria-hidden className="size-6" />
      {label}
    </button>
  );
}
