import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function WaiterDashboardPage() {
  return <NotBuiltYet area="Comanda: mesas" />;
}
