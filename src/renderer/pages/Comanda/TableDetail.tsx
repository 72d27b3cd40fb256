import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function WaiterTableDetailPage() {
  return <NotBuiltYet area="Comanda: mesa" />;
}
