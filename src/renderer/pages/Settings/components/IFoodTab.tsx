import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function IFoodTab() {
  return <NotBuiltYet area="iFood" />;
}
