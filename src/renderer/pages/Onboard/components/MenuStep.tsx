import { MenuImportModal } from '@renderer/components/Menu/MenuImportModal';
import { Panel } from '@renderer/components/shared/Panel';
import { useRequest } from '@renderer/lib/useRequest';
import { Button, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { CircleCheck, Sparkles } from 'lucide-react';
import { useState } from 'react';

import { Step } from './Step';

export function MenuStep({ onDone }: { onDone: () => void }) {
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, []);
  const [importing, setImporting] = useState(false);
  const [imported, setImported] = useState(false);
  const hasMenu = imported || Boolean(categories.data?.length);

  function finishImport() {
    setImported(true);
    toast.success('Cardápio importado! Vá para o próximo passo.');
  }

  return (
    <Step
      title="Cadastre seu Cardápio (Opcional)"
      description="Fotografe seu cardápio e deixe nossa IA gerar todo o catálogo em segundos."
      footer={
        <Button variant={hasMenu ? 'primary' : 'secondary'} size="lg" onClick={onDone}>
          {hasMenu ? 'Avançar' : 'Pular'}
        </Button>
      }
    >
      {hasMenu ? (
        <Panel
          tone="success"
          icon={CircleCheck}
          title="Cardápio Importado!"
          description="Seu catálogo já possui produtos cadastrados. Você pode importar mais ou continuar para o próximo passo."
        >
          <Button onClick={() => setImporting(true)}>Importar mais Produtos</Button>
        </Panel>
      ) : (
        <Panel
          icon={Sparkles}
          title="Assistente de Cardápio"
          description="Utilize fotos reais do seu menu para criar rapidamente categorias, produtos e preços usando nossa tecnologia de Inteligência Artificial."
        >
          <Button variant="primary" onClick={() => setImporting(true)}>
            Abrir Assistente de IA
          </Button>
        </Panel>
      )}
      <MenuImportModal isOpen={importing} onClose={() => setImporting(false)} onImportSuccess={finishImport} />
    </Step>
  );
}
