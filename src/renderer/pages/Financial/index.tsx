import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function FinancialPage() {
  return <NotBuiltYet area="Financeiro" />;
}
