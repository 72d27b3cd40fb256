import type { RequestState } from '@renderer/lib';
import { Button, Dialog, type DialogProps, ErrorState, usePending } from '@renderer/ui';
import { type ReactNode, useEffect, useRef } from 'react';

interface RecordDialogProps extends Pick<
  DialogProps,
  'title' | 'description' | 'size' | 'initialFocus' | 'onClose' | 'closeOnEscape'
> {
  /** Nothing can be saved before all of these are there: what the form lacks would be wiped from the record. */
  needs?: readonly Pick<RequestState<unknown>, 'data' | 'loading' | 'reload'>[];
  /** What has failed when they aren't. */
  failure?: string;
  submitLabel: string;
  /** While it is saved. */
  savingLabel: string;
  disabled?: boolean;
  /** Waits until all is saved, or refused. */
  onSubmit: () => unknown;
  /** Stands at the left of the buttons. */
  note?: ReactNode;
  /** Drawn once everything is there. */
  children: () => ReactNode;
}

/** A form about one record: a new one, or one that is read first. */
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

  // The dialog has looked for its first field before there was any.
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
