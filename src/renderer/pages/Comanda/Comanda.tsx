import { useEffect } from 'react';

import { giveUpLeftCarts, sendWaitingCarts } from './carts';
import { ConnectionBar } from './components/ConnectionBar';
import { NoticeBar } from './components/NoticeBar';
import { WaitingCarts } from './components/WaitingCarts';
import { WaiterDashboardPage } from './Dashboard';
import { WaiterLoginPage } from './Login';
import { WaiterMenuPage } from './Menu';
import { type Place, placeAt, usePath } from './navigation';
import { WaiterTableDetailPage } from './TableDetail';

/** The waiters' app: its pages, and what is true on each of them. */
export function Comanda() {
  const path = usePath();
  const place = placeAt(path);
  const isSignedIn = place.page !== 'login';
  useEffect(() => {
    if (isSignedIn) sendWaitingCarts();
  }, [isSignedIn]);
  useEffect(() => {
    if (isSignedIn) giveUpLeftCarts();
  }, [isSignedIn, path]);

  return (
    <div className="mx-auto flex h-full max-w-2xl flex-col">
      <ConnectionBar />
      {isSignedIn && <WaitingCarts />}
      <div className="min-h-0 flex-1">
        <Page place={place} />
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
