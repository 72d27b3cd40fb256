import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function WaiterLoginPage() {
  return <NotBuiltYet area="Comanda: entrar" />;
}
