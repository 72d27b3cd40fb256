import type { CashActionType } from '@renderer/components/Cashier/CashierActionModal';
import { Button } from '@renderer/ui';
import { LockOpen } from 'lucide-react';

interface CashBarProps {
  isOpen: boolean;
  onAction: (type: CashActionType) => void;
}

export function CashBar({ isOpen, onAction }: CashBarProps) {
  if (!isOpen) {
    return (
      <Button variant="success" icon={LockOpen} onClick={() => onAction('open')}>
        ABRIR CAIXA
      </Button>
    );
  }
  return (
    <>
      <Button variant="ghost" className="px-3" onClick={() => onAction('income')}>
        Suprimento
      </Button>
      <Button variant="ghost" className="px-3" onClick={() => onAction('expense')}>
        Despesa
      </Button>
      <Button onClick={() => onAction('close')}>FECHAR CAIXA</Button>
    </>
  );
}
