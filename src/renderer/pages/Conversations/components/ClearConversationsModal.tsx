/*
 * Deletes old chat messages after staff have chosen how much to keep. The dialog goes through two
 * stages: a form with the periods, which stays open and shows the error if the deletion fails, and
 * a success message that closes by itself. `deletedCount` marks the stage, being null until a
 * deletion has succeeded.
 */
import { useConversationStore } from '@renderer/stores/conversation-store';
import { Button, Dialog, Notice, RadioGroup, usePending } from '@renderer/ui';
import type { HistoryToDelete } from '@shared/channels/conversations';
import { CircleCheck, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';

/**
 * The values go to the store unchanged, so each text has to describe what its value deletes.
 * "Apagar tudo" has to stay last, because the class name on the `RadioGroup` colours the last
 * option red.
 */
const PERIODS: { value: HistoryToDelete; label: string; description: string }[] = [
  { value: '7days', label: 'Manter últimos 7 dias', description: 'Excluirá mensagens com mais de uma semana' },
  { value: '1month', label: 'Manter último mês', description: 'Excluirá mensagens com mais de 30 dias' },
  { value: 'all', label: 'Apagar tudo', description: 'Excluirá todo o histórico de chats e conversas' },
];

/** How long the dialog shows the number of deleted messages before it closes. */
const SHOWN_MS = 3000;

export function ClearConversationsModal({ onClose }: { onClose: () => void }) {
  const clearConversations = useConversationStore((state) => state.clearConversations);
  const [period, setPeriod] = useState<HistoryToDelete>('7days');
  const [failure, setFailure] = useState('');
  // Null and 0 differ here: a clean-up that found nothing to delete gives 0, which is a success
  // and is shown as such.
  const [deletedCount, setDeletedCount] = useState<number | null>(null);

  const [clearing, clear] = usePending(async () => {
    // Takes away the error of an earlier attempt, which would otherwise stay on screen while the
    // new one runs.
    setFailure('');
    const answer = await clearConversations(period);
    if (answer.success) setDeletedCount(answer.deletedCount);
    else setFailure(answer.error);
  });

  useEffect(() => {
    // Keeps the timer from starting while the form is still open.
    if (deletedCount === null) return;
    // `onClose` is a dependency of this effect, so a parent that passes a new function on a later
    // render starts the three seconds again.
    const timer = setTimeout(onClose, SHOWN_MS);
    // Drops the timer if the user closes the message first, so that `onClose` isn't called a
    // second time.
    return () => clearTimeout(timer);
  }, [deletedCount, onClose]);

  if (deletedCount !== null) {
    return (
      <Dialog
        size="sm"
        icon={CircleCheck}
        tone="success"
        title="Sucesso!"
        description={`Limpeza concluída! ${deletedCount} mensagens foram limpas. Um backup de segurança foi gerado.`}
        onClose={onClose}
      />
    );
  }
  return (
    <Dialog
      title={
        <span className="text-danger flex items-center gap-2">
          <Trash2 aria-hidden className="size-5" />
          Limpar Conversas
        </span>
      }
      onClose={onClose}
      busy={clearing}
      closeOnBackdrop={false}
      footer={
        <>
          <Button onClick={onClose} disabled={clearing}>
            Cancelar
          </Button>
          <Button variant={period === 'all' ? 'danger' : 'primary'} onClick={clear} disabled={clearing}>
            {clearing ? 'Processando...' : 'Confirmar e Limpar'}
          </Button>
        </>
      }
    >
      <div className="space-y-4">
        <Notice tone="warning" title="Aviso importante">
          Esta ação é definitiva. Para sua segurança, um <strong>backup completo</strong> do banco de dados será gerado
          automaticamente antes de iniciar a limpeza.
        </Notice>
        {failure && (
          <Notice tone="danger" title="Ocorreu um erro ao limpar as conversas.">
            {failure}
          </Notice>
        )}
        <p className="font-semibold">Selecione o período de retenção</p>
        <RadioGroup
          label="Selecione o período de retenção"
          options={PERIODS}
          value={period}
          onChange={setPeriod}
          className="[&>:nth-last-child(1_of_[role=radio])]:text-danger"
        />
      </div>
    </Dialog>
  );
}
