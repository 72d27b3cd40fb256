import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';
import { OpenKitchenButton } from '@renderer/components/shared/OpenKitchenButton';
import { Card } from '@renderer/ui';

export default function NetworkTab() {
  return (
    <div className="flex flex-col gap-5">
      <Card title="Monitor de Cozinha" description="Os pedidos a preparar, numa janela própria para a tela da cozinha.">
        <OpenKitchenButton>Abrir Cozinha</OpenKitchenButton>
      </Card>
      <NotBuiltYet area="Redes e Dispositivos" />
    </div>
  );
}
