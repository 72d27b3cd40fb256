import { Outlet } from 'react-router';

export function AppLayout() {
  return (
    <main className="h-full overflow-y-auto p-4 lg:p-6">
      <Outlet />
    </main>
  );
}
