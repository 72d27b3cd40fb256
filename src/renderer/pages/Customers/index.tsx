import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function CustomersPage() {
  return <NotBuiltYet area="Clientes" />;
}
