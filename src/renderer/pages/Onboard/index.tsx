import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function OnboardPage() {
  return <NotBuiltYet area="Configuração inicial" />;
}
