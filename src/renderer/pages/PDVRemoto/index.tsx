import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function RemotePosLoginPage() {
  return <NotBuiltYet area="Entrar no balcão remoto" />;
}
