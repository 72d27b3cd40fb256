import { markAsMoved } from '@renderer/lib/stray-press';
import { useEffect, useLayoutEffect, useRef } from 'react';

import { discardLeftCarts, resendCarts } from './carts';
import { ConnectionBar } from './components/ConnectionBar';
import { NoticeBar } from './components/NoticeBar';
import { useWaitingCarts, WaitingCarts } from './components/WaitingCarts';
import { WaiterDashboardPage } from './Dashboard';
import { WaiterLoginPage } from './Login';
import { WaiterMenuPage } from './Menu';
import { type Place, placeAt, usePath } from './navigation';
import { WaiterTableDetailPage } from './TableDetail';

/** The waiters' app. It shows the page for the current URL, and the notices that all pages share. */
export function Comanda() {
  const path = usePath();
  const place = placeAt(path);
  const isSignedIn = place.page !== 'login';
  useEffect(resendCarts, [isSignedIn]);
  useEffect(() => {
    if (isSignedIn) discardLeftCarts();
  }, [isSignedIn, path]);

  const page = useRef<HTMLDivElement>(null);
  const waiting = useWaitingCarts().length;
  const shown = useRef({ waiting, path });
  useLayoutEffect(() => {
    // Presses could hit the wrong table when a bar of `WaitingCarts` moves the page, so ignore them for a moment.
    if (shown.current.path === path && shown.current.waiting !== waiting) markAsMoved(page.current!);
    shown.current = { waiting, path };
  }, [waiting, path]);

  return (
    <div className="mx-auto flex h-full max-w-2xl flex-col">
      {isSignedIn && <WaitingCarts />}
      <div ref={page} className="relative min-h-0 flex-1">
        <Page place={place} />
        {/* Lies over the edge of the page's header, so that no button moves when this bar appears or disappears. */}
        <ConnectionBar className="absolute inset-x-0 top-13" />
      </div>
      <NoticeBar />
    </div>
  );
}

function Page({ place }: { place: Place }) {
  if (place.page === 'login') return <WaiterLoginPage />;
  if (place.page === 'dashboard') return <WaiterDashboardPage />;
  if (place.page === 'table') return <WaiterTableDetailPage key={place.tableNumber} {...place} />;
  return <WaiterMenuPage key={place.tableNumber} {...place} />;
}
