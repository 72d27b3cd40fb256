/*
 * Draws the main navigation at the left edge, which is either a narrow strip of icons or a wide
 * menu. The parent owns the expanded state, and the sidebar asks for changes through callbacks:
 * the round button toggles, while a link, a press outside or the Escape key collapses it. The
 * links are rebuilt on each render from counts in several stores, then filtered by what the user
 * may manage. The button at the bottom opens the profile.
 */
import { cn } from '@renderer/lib/cn';
import { MANAGEMENT_PAGES, useMayManage } from '@renderer/lib/useMayManage';
import { useAuthStore } from '@renderer/stores/auth-store';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useTableCallStore } from '@renderer/stores/table-call-store';
import { useUpdateStore } from '@renderer/stores/update-store';
import {
  ChartColumn,
  ChevronLeft,
  ChevronRight,
  ClipboardList,
  MessageCircle,
  Package,
  Scale,
  Settings,
  UserRound,
  Users,
  UtensilsCrossed,
  Wallet,
  Armchair,
} from 'lucide-react';
import { useEffect, useRef } from 'react';

import { NavItem, type NavItemProps } from './NavItem';
import { useSidebarCounts } from './useSidebarCounts';

interface SidebarProps {
  isExpanded: boolean;
  onToggle: () => void;
  /**
   * Called only while the sidebar is expanded. It is a dependency of the effect that listens to
   * the document, so a stable function avoids attaching the listeners again on each render.
   */
  onCollapse: () => void;
  onOpenProfile: () => void;
}

/**
 * Leaves out the two props that the sidebar itself gives to each link, so that the entries hold
 * only what differs between them.
 */
type Entry = Omit<NavItemProps, 'isExpanded' | 'onClick'>;

/** When expanded, the sidebar covers a part of the page instead of pushing the page aside. */
export function Sidebar({ isExpanded, onToggle, onCollapse, onOpenProfile }: SidebarProps) {
  const user = useAuthStore((state) => state.user);
  // Without this right, the links whose `href` is in `MANAGEMENT_PAGES` are filtered out below.
  // The comparison is by exact text, so an `href` changed in the entries must be changed in that
  // list too.
  const mayManage = useMayManage();
  const sidebar = useRef<HTMLElement>(null);
  useCollapseOutside(sidebar, isExpanded, onCollapse);

  // `useEntries` is called inside this JSX but is still a hook, so it must stay outside conditions
  // and loops. A link gets the collapse handler only while the menu is expanded. On narrow screens
  // the collapsed sidebar is moved out of view and made invisible, and its round button is hidden
  // at any width there.
  return (
    <aside
      ref={sidebar}
      // The sidebar always uses the dark theme, so that the page beside it stands out.
      data-theme="dark"
      className={cn(
        'fixed inset-y-0 left-0 z-30 flex flex-col bg-surface text-ink transition-[width,transform,visibility] duration-200',
        isExpanded ? 'w-64 shadow-lg' : 'w-18 max-md:invisible max-md:-translate-x-full',
      )}
    >
      <div className={cn('flex h-14 shrink-0 items-center', isExpanded ? 'px-6.5' : 'justify-center')}>
        {isExpanded && <span className="text-muted text-sm font-bold tracking-wide uppercase">Menu</span>}
      </div>
      <button
        type="button"
        aria-label={isExpanded ? 'Recolher menu' : 'Expandir menu'}
        aria-expanded={isExpanded}
        onClick={onToggle}
        className="touch-area border-line-strong bg-surface text-ink hover:bg-raised absolute! top-3.5 -right-3.5 flex size-7 items-center justify-center rounded-full border shadow-sm max-md:hidden"
      >
        {isExpanded ? <ChevronLeft aria-hidden className="size-4" /> : <ChevronRight aria-hidden className="size-4" />}
      </button>

      <nav
        aria-label="Principal"
        className="flex flex-1 [scrollbar-width:none] flex-col gap-4 overflow-x-hidden overflow-y-auto px-3 py-2"
      >
        {useEntries().map(({ group, entries }) => (
          <div key={group} className="not-first:border-line flex flex-col gap-1 not-first:border-t not-first:pt-4">
            {isExpanded && (
              <h2 className="text-muted px-3.5 pb-1 text-xs font-semibold tracking-wide uppercase">{group}</h2>
            )}
            {entries
              .filter(({ href }) => mayManage || !MANAGEMENT_PAGES.includes(href))
              .map((entry) => (
                <NavItem
                  key={entry.href}
                  {...entry}
                  isExpanded={isExpanded}
                  onClick={isExpanded ? onCollapse : undefined}
                />
              ))}
          </div>
        ))}
      </nav>

      <button
        type="button"
        onClick={onOpenProfile}
        className="border-line hover:bg-ink/8 flex h-16 shrink-0 items-center gap-3 border-t px-4 text-left"
      >
        <span className="bg-brand/18 text-brand flex size-10 shrink-0 items-center justify-center rounded-full">
          <UserRound aria-hidden className="size-5" />
        </span>
        <span className={isExpanded ? 'min-w-0' : 'sr-only'}>
          <span className="sr-only">Perfil de </span>
          <span className="block truncate font-semibold">{user?.name}</span>
          <span className="text-muted block text-sm">{user?.role}</span>
        </span>
      </button>
    </aside>
  );
}

/** The sidebar's links by group. A badge on a link says how many things need attention on that page. */
function useEntries(): { group: string; entries: Entry[] }[] {
  const { activeOrdersCount, openTablesCount, stockAlertCount } = useSidebarCounts();
  // Counts the calls that nobody has acknowledged yet. The count is made inside the selector, so
  // the component gets a number and not a new array.
  const tableCalls = useTableCallStore(({ calls }) => calls.filter(({ acknowledged }) => !acknowledged).length);
  const unreadMessages = useConversationStore((state) => state.totalUnread);
  // Pending and settled disputes share one badge. With 2 pending and 3 settled it shows 5 and
  // pulses red; with 0 and 3 it shows 3 and pulses green. A single pending dispute is enough for
  // red.
  const pendingDisputes = useIfoodStore((state) => state.pendingDisputesCount);
  const settledDisputes = useIfoodStore((state) => state.resolvedUnreadCount);
  // Both conditions are needed for the "!" on the settings link: an update is available and the
  // user has ignored it.
  const updateWaits = useUpdateStore(({ status, isIgnored }) => status === 'available' && isIgnored);

  // On the tables link, waiting calls take precedence over the number of open tables. With 2 calls
  // and 7 open tables the badge is "🔔 2"; without calls it is 7 and the icon stays still. Each
  // `href` must be unique within its group, because it is also the React key.
  return [
    {
      group: 'Operacional',
      entries: [
        { icon: ClipboardList, label: 'Pedidos', href: '/orders', badge: activeOrdersCount },
        {
          icon: Armchair,
          label: 'Salão / Mesas',
          href: '/tables',
          badge: tableCalls > 0 ? `🔔 ${tableCalls}` : openTablesCount,
          pulse: tableCalls > 0,
        },
        { icon: MessageCircle, label: 'WhatsApp', href: '/conversations', badge: unreadMessages },
        {
          icon: Scale,
          label: 'Negociações',
          href: '/disputes',
          badge: pendingDisputes + settledDisputes,
          pulse: pendingDisputes + settledDisputes > 0,
          pulseColor: pendingDisputes > 0 ? 'red' : 'green',
        },
      ],
    },
    {
      group: 'Gestão',
      entries: [
        { icon: UtensilsCrossed, label: 'Cardápio', href: '/menu' },
        { icon: Package, label: 'Estoque', href: '/stock', badge: stockAlertCount, pulse: stockAlertCount > 0 },
        { icon: Users, label: 'Clientes', href: '/customers' },
        { icon: Wallet, label: 'Financeiro', href: '/financial' },
        { icon: ChartColumn, label: 'Relatórios', href: '/reports' },
        { icon: Settings, label: 'Configurações', href: '/settings', badge: updateWaits ? '!' : undefined },
      ],
    },
  ];
}

/**
 * Listens on the whole document while the sidebar is expanded, and not at all while it is
 * collapsed.
 */
function useCollapseOutside(sidebar: React.RefObject<HTMLElement | null>, isExpanded: boolean, collapse: () => void) {
  useEffect(() => {
    if (!isExpanded) return;
    const onPress = ({ target }: MouseEvent) => {
      // The round toggle button lies inside the `aside` element, so pressing it doesn't count as
      // outside. Otherwise this handler would collapse the menu on `mousedown` and the button's
      // click would then toggle it again.
      if (!sidebar.current?.contains(target as Node)) collapse();
    };
    const onKeyDown = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') collapse();
    };
    document.addEventListener('mousedown', onPress);
    document.addEventListener('keydown', onKeyDown);
    // Removal works only with the same function objects that were added, which is why both
    // handlers are constants of this effect run.
    return () => {
      document.removeEventListener('mousedown', onPress);
      document.removeEventListener('keydown', onKeyDown);
    };
  }, [sidebar, isExpanded, collapse]);
}
