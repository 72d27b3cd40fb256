import { create } from 'zustand';

export interface ConfirmOptions {
  title: string;
  description?: string;
  confirmText?: string;
  cancelText?: string;
  /**
   * The dialog's colour and icon: `danger` for deletions, `success` for switching something on, `warning` for switching
   * it off or replacing a lot of data.
   */
  variant?: 'primary' | 'danger' | 'warning' | 'success';
}

interface ConfirmState {
  isOpen: boolean;
  options: Required<ConfirmOptions> | null;
  resolve: ((confirmed: boolean) => void) | null;

  /** Opens the dialog and waits for the answer: `if (!(await confirm({ title: 'Excluir produto?' }))) return;` */
  confirm: (options: ConfirmOptions) => Promise<boolean>;
  handleConfirm: () => void;
  handleCancel: () => void;
}

export const useConfirmStore = create<ConfirmState>()((set, get) => {
  function answer(confirmed: boolean) {
    get().resolve?.(confirmed);
    set({ isOpen: false, options: null, resolve: null });
  }

  return {
    isOpen: false,
    options: null,
    resolve: null,

    confirm: (options) =>
      new Promise((resolve) => {
        // If another question is still open, answer it with "no", or its caller would wait forever.
        get().resolve?.(false);
        set({
          isOpen: true,
          options: {
            description: '',
            confirmText: 'Confirmar',
            cancelText: 'Cancelar',
            variant: 'primary',
            ...options,
          },
          resolve,
        });
      }),
    handleConfirm: () => answer(true),
    handleCancel: () => answer(false),
  };
});
