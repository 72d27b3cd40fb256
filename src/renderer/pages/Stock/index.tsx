import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function StockPage() {
  return <NotBuiltYet area="Estoque" />;
}
