import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function ComandaTab() {
  return <NotBuiltYet area="Equipe & Comanda" />;
}
