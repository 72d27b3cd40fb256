import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function LoginPage() {
  return <NotBuiltYet area="Entrar" />;
}
