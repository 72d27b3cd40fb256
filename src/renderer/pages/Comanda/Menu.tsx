import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function WaiterMenuPage() {
  return <NotBuiltYet area="Comanda: cardápio" />;
}
