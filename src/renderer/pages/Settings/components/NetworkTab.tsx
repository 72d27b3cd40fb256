import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function NetworkTab() {
  return <NotBuiltYet area="Redes e Dispositivos" />;
}
