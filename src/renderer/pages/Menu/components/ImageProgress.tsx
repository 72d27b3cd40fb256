import { Dialog, ProgressBar } from '@renderer/ui';
import { Sparkles } from 'lucide-react';

/** Shows how many pictures the AI has generated, and blocks the page until the last one is done. */
export function ImageProgress({ current, total }: { current: number; total: number }) {
  return (
    <Dialog
      title="Gerando Imagens com IA"
      description="Processando e gerando imagens otimizadas para seus produtos. Por favor, aguarde..."
      icon={Sparkles}
      size="sm"
      busy
      onClose={() => {}}
    >
      <ProgressBar label="Imagens geradas" value={(current / total) * 100} />
      <p className="text-muted mt-3 text-center">{`${current} de ${total} processados`}</p>
    </Dialog>
  );
}
