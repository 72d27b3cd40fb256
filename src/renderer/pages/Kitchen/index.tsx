import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function KitchenPage() {
  return <NotBuiltYet area="Cozinha" />;
}
