import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function POSPage() {
  return <NotBuiltYet area="Venda no balcão" />;
}
