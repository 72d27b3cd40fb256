import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, type ButtonProps } from '@renderer/ui';
import { useEffect } from 'react';
import { useBlocker } from 'react-router';

interface SaveBarProps extends ButtonProps {
  /** True if there are unsaved changes. Leaving the tab then asks for a confirmation. */
  hasChanged: boolean;
}

/** The button that saves a whole settings tab. On large screens it stays visible while the form is scrolled. */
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
