import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';

import { PressableIcon } from './PressableIcon';

interface HeaderProps {
  title: string;
  onBack: () => void;
  status?: ReactNode;
  children?: ReactNode;
}

export function Header({ title, onBack, status, children }: HeaderProps) {
  return (
    <header className="bg-surface border-line flex min-h-16 shrink-0 items-center gap-2 border-b px-2">
      <PressableIcon icon={ArrowLeft} label="Voltar" onPress={onBack} />
      <div className="min-w-0 flex-1">
        <h1 className="truncate text-lg font-bold">{title}</h1>
        {status}
      </div>
      {children}
    </header>
  );
}
