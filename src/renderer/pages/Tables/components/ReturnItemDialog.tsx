import { formatQuantity, orReason, useIpc } from '@renderer/lib';
import { requestIds } from '@renderer/lib/request-ids';
import { Button, Dialog, Field, IconButton, TextArea, toast, usePending } from '@renderer/ui';
import type { BillLine } from '@shared/channels/tables';
import { IpcChannel } from '@shared/types/ipc.types';
import { remainingQuantity } from '@shared/utils/table-bill';
import { Minus, Plus } from 'lucide-react';
import { useRef, useState } from 'react';

interface ReturnItemDialogProps {
  line: BillLine;
  texts: { missingReason: string; done: string; failed: string };
  onClose: () => void;
  onEscape: () => void;
  /** Called when the item has been taken off the bill. Loads the table again. */
  onReturned: () => Promise<unknown>;
}

const STEP = 0.5;

/** Takes an ordered item, or some of it, off the bill. Staff must give a reason, which is stored. */
export function ReturnItemDialog({ line, texts, onClose, onEscape, onReturned }: ReturnItemDialogProps) {
  const { invoke } = useIpc();
  const most = remainingQuantity(line);
  const [quantity, setQuantity] = useState(most);
  const [reason, setReason] = useState('');
  const [idOf] = useState(requestIds);
  const reasonField = useRef<HTMLTextAreaElement>(null);

  const [sending, confirm] = usePending(async () => {
    if (!reason.trim()) return toast.invalid(texts.missingReason);
    const item = { orderItemId: line.id, quantity, reason };
    const request = invoke(IpcChannel.TABLES_CANCEL_ITEM, { ...item, requestId: idOf(item) });
    if (!(await orReason(request, texts.failed))) return;
    toast.success(texts.done);
    await onReturned();
    onClose();
  });

  return (
    <Dialog
      title="Devolução de Item"
      description={line.productName}
      onClose={onClose}
      onEscape={onEscape}
      onSubmit={confirm}
      busy={sending}
      initialFocus={reasonField}
      footer={
        <>
          <Button onClick={onClose} disabled={sending}>
            Voltar
          </Button>
          <Button variant="danger" type="submit" loading={sending}>
            Confirmar Devolução
          </Button>
        </>
      }
    >
      <div className="space-y-5">
        <div className="flex flex-wrap items-center justify-between gap-3">
          <div>
            <p className="text-sm font-semibold">Quantidade a Devolver / Cancelar</p>
            <p className="text-muted text-sm">Máximo: {formatQuantity(most)}</p>
          </div>
          <div className="flex items-center gap-2">
            <IconButton
              icon={Minus}
              label="Diminuir"
              variant="secondary"
              onClick={() => setQuantity(Math.min(most, Math.max(STEP, quantity - STEP)))}
            />
            <output className="min-w-14 text-center text-xl font-bold">{formatQuantity(quantity)}</output>
            <IconButton
              icon={Plus}
              label="Aumentar"
              variant="secondary"
              onClick={() => setQuantity(Math.min(most, quantity + STEP))}
            />
          </div>
        </div>
        <Field label="Motivo da Devolução (Obrigatório)">
          <TextArea
            ref={reasonField}
            value={reason}
            onChange={setReason}
            placeholder="Ex: Prato veio frio, erro de lançamento, cliente desistiu..."
          />
        </Field>
      </div>
    </Dialog>
  );
}
