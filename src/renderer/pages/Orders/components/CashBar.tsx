import type { CashActionType } from '@renderer/components/Cashier/CashierActionModal';
import { Button, Menu } from '@renderer/ui';
import { LockOpen, Wallet } from 'lucide-react';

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
      <div className="sm:hidden">
        <Menu
          align="start"
          trigger={
            <Button fullWidth icon={Wallet}>
              Caixa
            </Button>
          }
          actions={[
            { label: 'Suprimento', onSelect: () => onAction('income') },
            { label: 'Despesa', onSelect: () => onAction('expense') },
            { label: 'FECHAR CAIXA', onSelect: () => onAction('close') },
          ]}
        />
      </div>
      <div className="flex gap-2 max-sm:hidden">
        <Button variant="ghost" className="px-3" onClick={() => onAction('income')}>
          Suprimento
        </Button>
        <Button variant="ghost" className="px-3" onClick={() => onAction('expense')}>
          Despesa
        </Button>
        <Button onClick={() => onAction('close')}>FECHAR CAIXA</Button>
      </div>
    </>
  );
}
