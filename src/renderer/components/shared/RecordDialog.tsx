import type { RequestState } from '@renderer/lib';
import { Button, Dialog, type DialogProps, ErrorState, usePending } from '@renderer/ui';
import { type ReactNode, useEffect, useRef } from 'react';

interface RecordDialogProps extends Pick<
  DialogProps,
  'title' | 'description' | 'size' | 'initialFocus' | 'onClose' | 'closeOnEscape'
> {
  /**
   * The form appears once these requests have loaded. Saving it earlier would overwrite stored values with empty ones.
   */
  needs?: readonly Pick<RequestState<unknown>, 'data' | 'loading' | 'reload'>[];
  /** The error message if one of the `needs` couldn't be loaded. */
  failure?: string;
  submitLabel: string;
  savingLabel: string;
  disabled?: boolean;
  /** Saves the record. The dialog can't be closed until the returned promise settles. */
  onSubmit: () => unknown;
  /** A short text at the left of the buttons. */
  note?: ReactNode;
  /** Draws the form's fields, once all `needs` are loaded. */
  children: () => ReactNode;
}

/** A dialog with a form that creates a record, or loads and edits an existing one. */
export function RecordDialog({
  needs = [],
  failure = 'Erro ao carregar dados.',
  submitLabel,
  savingLabel,
  disabled,
  onSubmit,
  note,
  children,
  ...dialog
}: RecordDialogProps) {
  const [saving, save] = usePending(onSubmit);
  const missing = needs.filter(({ data }) => data == null);
  const isReady = missing.length === 0;
  const hasFailed = missing.some(({ loading }) => !loading);

  // Focus the first field when the data is loaded. The dialog can't do that when it opens, because the fields aren't
  // drawn yet.
  const fields = useRef<HTMLDivElement>(null);
  const wasReady = useRef(isReady);
  useEffect(() => {
    if (isReady && !wasReady.current) fields.current?.querySelector<HTMLElement>('input, button')?.focus();
    wasReady.current = isReady;
  }, [isReady]);

  return (
    <Dialog
      {...dialog}
      onSubmit={() => isReady && !disabled && save()}
      busy={saving}
      footer={
        <>
          {note && <div className="mr-auto self-center">{note}</div>}
          <Button onClick={dialog.onClose} disabled={saving}>
            Cancelar
          </Button>
          <Button type="submit" variant="primary" disabled={!isReady || disabled || saving}>
            {saving ? savingLabel : submitLabel}
          </Button>
        </>
      }
    >
      {hasFailed ? (
        <ErrorState message={failure} onRetry={() => Promise.all(missing.map(({ reload }) => reload()))} />
      ) : isReady ? (
        <div ref={fields}>{children()}</div>
      ) : (
        <p className="text-muted py-12 text-center">Carregando dados...</p>
      )}
    </Dialog>
  );
}
