import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function OrdersPage() {
  return <NotBuiltYet area="Pedidos" />;
}
