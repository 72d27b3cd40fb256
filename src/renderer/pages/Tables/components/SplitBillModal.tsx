import { Total } from '@renderer/components/Orders/Amounts';
import { Button, Dialog, NumberInput } from '@renderer/ui';
import type { TableDetails } from '@shared/channels/tables';
import { useState } from 'react';

interface SplitBillModalProps {
  table: TableDetails;
  onClose: () => void;
  onEscape: () => void;
}

/** Shows how much each guest pays if they share the bill equally. It is only a calculator and records no payment. */
export function SplitBillModal({ table: { number, totalAmount }, onClose, onEscape }: SplitBillModalProps) {
  const [people, setPeople] = useState(2);
  return (
    <Dialog
      size="sm"
      title="Dividir Conta"
      description={`Mesa ${number}`}
      onClose={onClose}
      onEscape={onEscape}
      footer={<Button onClick={onClose}>Voltar</Button>}
    >
      <div className="space-y-5">
        <Total label="Total da Mesa" reais={totalAmount} />
        <div className="flex items-center justify-center gap-3">
          <NumberInput stepper size="lg" aria-label="pessoas" min={2} max={20} value={people} onChange={setPeople} />
          <span aria-hidden className="text-muted">
            pessoas
          </span>
        </div>
        <div className="bg-sunken rounded-lg p-4">
          <Total label="Cada pessoa paga" reais={totalAmount / people} />
        </div>
      </div>
    </Dialog>
  );
}
