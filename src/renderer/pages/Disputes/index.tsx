import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function DisputesPage() {
  return <NotBuiltYet area="Negociações" />;
}
