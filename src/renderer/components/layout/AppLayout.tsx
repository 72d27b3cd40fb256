import mark from '@renderer/assets/mark.svg';
import { UpdateModal } from '@renderer/components/modals/UpdateModal';
import { GlobalSearch } from '@renderer/components/shared/GlobalSearch';
import { formatShortDate, formatTime } from '@renderer/lib/format';
import { endTyping } from '@renderer/lib/take-focus';
import { useMayManage } from '@renderer/lib/useMayManage';
import { useRequest } from '@renderer/lib/useRequest';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useNineFoodStore } from '@renderer/stores/ninefood-store';
import { IconButton, LoadingScreen } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { Menu, Search } from 'lucide-react';
import { Suspense, useCallback, useMemo, useState } from 'react';
import { Link, Outlet, useNavigate } from 'react-router';

import { IFoodWidget } from './IFoodWidget';
import { NotificationCentre } from './NotificationCentre';
import { ProfileDialog } from './ProfileDialog';
import { QuickConfigButton } from './QuickConfig';
import { Sidebar } from './Sidebar';
import { StatusChips, type StatusChipsProps } from './StatusChips';
import { DigitalMenuPopup, IFoodPopup, NineFoodPopup, type StoreName } from './StorePopup';
import { useNotices } from './useNotices';
import { usePrinter } from './usePrinter';
import { useQuickConfig } from './useQuickConfig';
import { useShortcuts } from './useShortcuts';
import { useTableCalls } from './useTableCalls';
import { useUpdateCheck } from './useUpdateCheck';

type OpenDialog = StoreName | 'profile' | 'search';

/** The frame around every page: the sidebar, the status of all sales channels, and notifications. */
export function AppLayout() {
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const digitalMenu = useRequest(IpcChannel.DIGITAL_MENU_GET_STATUS, [], { every: 30_000 });
  const navigate = useNavigate();

  const closeMenu = useCallback(() => setMenuOpen(false), []);
  const closeDialog = useCallback(() => setDialog(null), []);
  const shortcuts = useMemo(() => {
    const openOrders = () => {
      endTyping();
      void navigate('/orders');
    };
    return { k: () => setDialog('search'), n: openOrders, b: openOrders };
  }, [navigate]);
  useShortcuts(shortcuts);
  useNotices();
  useTableCalls();
  useUpdateCheck();

  return (
    <div className="flex h-full">
      <div className="w-18 shrink-0 max-md:hidden" />
      <Sidebar
        isExpanded={isMenuOpen}
        onToggle={() => setMenuOpen(!isMenuOpen)}
        onCollapse={closeMenu}
        onOpenProfile={() => setDialog('profile')}
      />
      <div className="flex min-w-0 flex-1 flex-col">
        <ConnectionWarning />
        <Header digitalMenu={digitalMenu.data} onOpenMenu={() => setMenuOpen(true)} onOpenDialog={setDialog} />
        <div className="notices-place mx-4 h-11 shrink-0 lg:mx-6" />
        <main className="relative min-h-0 flex-1 overflow-y-auto px-4 pb-4 lg:px-6">
          <Suspense fallback={<LoadingScreen />}>
            <Outlet />
          </Suspense>
        </main>
      </div>

      {dialog === 'ifood' && <IFoodPopup onClose={closeDialog} />}
      {dialog === 'ninefood' && <NineFoodPopup onClose={closeDialog} />}
      {dialog === 'digital_menu' && <DigitalMenuPopup status={digitalMenu} onClose={closeDialog} />}
      {dialog === 'profile' && <ProfileDialog onClose={closeDialog} />}
      <GlobalSearch isOpen={dialog === 'search'} onClose={closeDialog} />
      <UpdateModal />
      <IFoodWidget />
    </div>
  );
}

interface HeaderProps {
  digitalMenu: StatusChipsProps['digitalMenu'];
  onOpenMenu: () => void;
  onOpenDialog: (dialog: OpenDialog) => void;
}

function Header({ digitalMenu, onOpenMenu, onOpenDialog }: HeaderProps) {
  const mayManage = useMayManage();
  const quickConfig = useQuickConfig();
  const printer = usePrinter();
  return (
    <header className="border-line bg-surface flex shrink-0 flex-wrap items-center gap-x-3 border-b px-3 md:h-14 md:flex-nowrap md:pl-7 lg:pr-5">
      <IconButton icon={Menu} label="Abrir menu" onClick={onOpenMenu} className="md:hidden" />
      <Link to="/" className="flex h-14 shrink-0 items-center gap-2.5 text-lg font-extrabold tracking-tight">
        <img src={mark} alt="Logo" className="size-8" />
        <span className="max-[22.5rem]:sr-only md:max-lg:sr-only">
          <span className="text-brand">Zarn</span>Food
        </span>
      </Link>
      <div className="bg-line h-6 w-px shrink-0 max-lg:hidden" />
      {/* On a phone, the status chips have a line of their own, which scrolls sideways. */}
      <section
        aria-label="Status dos canais"
        className="flex min-w-0 flex-1 [scrollbar-width:none] items-center gap-2 overflow-x-auto py-1 max-md:order-last max-md:-mx-3 max-md:basis-full max-md:px-3 max-md:pb-2"
      >
        <StatusChips
          aiEnabled={quickConfig.quickConfig.aiEnabled}
          printer={printer}
          digitalMenu={digitalMenu}
          onOpenStore={mayManage ? onOpenDialog : undefined}
        />
      </section>
      <div className="ml-auto flex shrink-0 items-center">
        <IconButton icon={Search} label="Buscar (Ctrl+K)" onClick={() => onOpenDialog('search')} />
        {mayManage && <QuickConfigButton {...quickConfig} />}
        <NotificationCentre />
      </div>
    </header>
  );
}

/** A red bar at the top of the page while iFood, 99Food or WhatsApp is disconnected, because no orders arrive then. */
function ConnectionWarning() {
  const ifood = useIfoodStore((state) => state.offlineSince);
  const ninefood = useNineFoodStore((state) => state.offlineSince);
  const whatsapp = useRequest(IpcChannel.ZARNZAP_GET_SESSION_STATUS, [], {
    reloadOn: ['settings:updated'],
    every: 30_000,
  });
  const unlinkedAt = whatsapp.data?.unlinkedAt;
  const offline = [
    ifood !== null && `iFood offline desde ${timeOf(ifood)}`,
    ninefood !== null && `99Food offline desde ${timeOf(ninefood)}`,
    unlinkedAt &&
      `WhatsApp desconectado desde ${formatShortDate(unlinkedAt)} às ${formatTime(unlinkedAt)} (Configurações > WhatsApp)`,
  ].filter(Boolean);
  if (offline.length === 0) return null;
  return (
    <p role="alert" className="bg-danger text-on-brand px-4 py-2 text-center font-semibold">
      📡 {offline.join(', ')}. Novos pedidos não estão sendo recebidos.
    </p>
  );
}

const timeOf = (since: string): string => (Number.isNaN(Date.parse(since)) ? since : formatTime(since));
