import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, type ButtonProps } from '@renderer/ui';
import { useEffect } from 'react';
import { useBlocker } from 'react-router';

interface SaveBarProps extends ButtonProps {
  /** Whether leaving the tab would lose something: then it asks first. */
  hasChanged: boolean;
}

/** The one button that saves a whole tab. On a large screen it stays in reach wherever the form is scrolled to. */
export function SaveBar({ hasChanged, ...button }: SaveBarProps) {
  const confirm = useConfirmStore((store) => store.confirm);
  const { state, proceed, reset } = useBlocker(hasChanged);
  useEffect(() => {
    if (state !== 'blocked') return;
    const question = {
      title: 'Sair sem salvar?',
      description: 'As alterações feitas nesta tela serão perdidas.',
      confirmText: 'Sair sem Salvar',
      cancelText: 'Continuar Editando',
      variant: 'warning',
    } as const;
    void confirm(question).then((isSure) => (isSure ? proceed() : reset()));
  }, [state, proceed, reset, confirm]);

  return (
    <div className="bg-canvas lg:border-line mt-5 flex justify-end lg:sticky lg:-bottom-6 lg:z-10 lg:-mb-6 lg:border-t lg:pt-3 lg:pb-4">
      <Button variant="primary" size="lg" className="max-sm:w-full max-sm:px-3 max-sm:text-base" {...button} />
    </div>
  );
}
