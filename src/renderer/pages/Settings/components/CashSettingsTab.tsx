import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function CashSettingsTab() {
  return <NotBuiltYet area="Caixa" />;
}
