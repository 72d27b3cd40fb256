import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function TablesPage() {
  return <NotBuiltYet area="Salão / Mesas" />;
}
