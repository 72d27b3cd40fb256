import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function ReportsPage() {
  return <NotBuiltYet area="Relatórios" />;
}
