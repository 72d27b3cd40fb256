import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function NineFoodTab() {
  return <NotBuiltYet area="99Food" />;
}
