import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function MenuPage() {
  return <NotBuiltYet area="Cardápio" />;
}
