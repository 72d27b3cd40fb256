import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function StockSettingsTab() {
  return <NotBuiltYet area="Estoque" />;
}
