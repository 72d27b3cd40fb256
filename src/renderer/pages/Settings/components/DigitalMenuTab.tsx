import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function DigitalMenuTab() {
  return <NotBuiltYet area="Cardápio Digital & Cupons" />;
}
