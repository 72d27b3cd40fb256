/*
 * Three forms in which staff accept a dispute, reject it or ask for more delivery time. Each form
 * keeps its draft in local state and passes the shared frame `AnswerForm` its fields plus a
 * `confirm` object that holds the button's label, the readiness test and the action. A draft
 * leaves its form only through `onConfirm`, as chosen codes or trimmed text. Nothing here sends a
 * request or closes a form, so both are up to the callbacks.
 */
import { Button, Field, RadioGroup, TextArea } from '@renderer/ui';
import type { DisputeAlternative } from '@shared/utils/disputes';
import { type ReactNode, useState } from 'react';

import { DISPUTE_REASON_LABELS } from '../dispute-labels';

/**
 * The placeholders below spell this number out by hand, so a change here has to be repeated in
 * them.
 */
const LONGEST_TEXT = 250;

/**
 * The marketplace's code stays the option's value, so `onConfirm` receives `LACK_OF_DRIVERS` while
 * staff read "Falta de Entregadores". A code without a label is offered under its raw name instead
 * of being dropped.
 */
const asOptions = (reasons: string[]) =>
  reasons.map((reason) => ({ value: reason, label: DISPUTE_REASON_LABELS[reason] ?? reason }));

interface AnswerFormProps {
  title: string;
  /** The button that sends the form. It is disabled until `isReady` is true. */
  confirm: { label: string; variant: 'primary' | 'danger'; isReady: boolean; run: () => unknown };
  onCancel: () => void;
  children: ReactNode;
}

/**
 * Focuses the form's first field. Otherwise nothing has the focus, because the form replaces the button that opened it.
 */
const focusFirst = (form: HTMLElement | null) => form?.querySelector<HTMLElement>('textarea, [role=radio]')?.focus();

/**
 * `focusFirst` is defined outside the component so that its identity never changes. React then
 * calls it only on mount, and with null on unmount. An inline function would run again after each
 * render and pull the focus back to the first field while staff type.
 */
function AnswerForm({ title, confirm, onCancel, children }: AnswerFormProps) {
  return (
    <section ref={focusFirst} aria-label={title} className="flex min-h-0 flex-col gap-3">
      <h3 className="text-lg font-bold">{title}</h3>
      {children}
      <div className="flex justify-end gap-2">
        <Button onClick={onCancel}>Cancelar</Button>
        <Button variant={confirm.variant} disabled={!confirm.isReady} onClick={confirm.run}>
          {confirm.label}
        </Button>
      </div>
    </section>
  );
}

interface AcceptFormProps {
  reasons: string[];
  onConfirm: (reason: string, detail: string) => unknown;
  onCancel: () => void;
}

/** Shown when staff accept a dispute for which the marketplace requires a reason. */
export function AcceptForm({ reasons, onConfirm, onCancel }: AcceptFormProps) {
  const [reason, setReason] = useState<string | null>(null);
  const [detail, setDetail] = useState('');
  return (
    <AnswerForm
      title="Selecione o Motivo do Aceite"
      onCancel={onCancel}
      confirm={{
        label: 'Confirmar Aceite',
        variant: 'danger',
        isReady: reason !== null,
        // The test on `reason` narrows its type from null to a string. The detail is optional, so
        // an untouched text area sends an empty string.
        run: () => reason && onConfirm(reason, detail.trim()),
      }}
    >
      <RadioGroup
        label="Motivo do aceite"
        options={asOptions(reasons)}
        value={reason}
        onChange={setReason}
        columns={reasons.length > 1 ? 2 : 1}
      />
      <Field label="Detalhe do aceite" hideLabel>
        <TextArea
          rows={2}
          maxLength={LONGEST_TEXT}
          value={detail}
          onChange={setDetail}
          placeholder="Deseja adicionar algum detalhe? (Opcional, máx 250 caracteres)"
        />
      </Field>
    </AnswerForm>
  );
}

interface RejectFormProps {
  onConfirm: (reason: string) => unknown;
  onCancel: () => void;
}

export function RejectForm({ onConfirm, onCancel }: RejectFormProps) {
  // Text made only of spaces trims to nothing and keeps the button disabled. `maxLength` counts
  // the text before it is trimmed.
  const [reason, setReason] = useState('');
  return (
    <AnswerForm
      title="Motivo da Recusa"
      onCancel={onCancel}
      confirm={{
        label: 'Confirmar Recusa',
        variant: 'primary',
        isReady: reason.trim() !== '',
        run: () => onConfirm(reason.trim()),
      }}
    >
      <Field label="Motivo da recusa" hideLabel>
        <TextArea
          rows={3}
          maxLength={LONGEST_TEXT}
          value={reason}
          onChange={setReason}
          placeholder="Explique por que você não aceita este cancelamento... (Obrigatório, máx 250 caracteres)"
        />
      </Field>
    </AnswerForm>
  );
}

interface MoreTimeFormProps {
  alternative: DisputeAlternative;
  onConfirm: (minutes: number, reason: string) => unknown;
  onCancel: () => void;
}

export function MoreTimeForm({ alternative, onConfirm, onCancel }: MoreTimeFormProps) {
  // Both choices start as null, so no option is preselected and staff must pick a time and a
  // reason. Until then the button reads "Propor +? min"; after choosing 15 it reads "Propor +15
  // min".
  const [minutes, setMinutes] = useState<number | null>(null);
  const [reason, setReason] = useState<string | null>(null);
  return (
    <AnswerForm
      title="Negociar Novo Tempo de Entrega"
      onCancel={onCancel}
      confirm={{
        label: `Propor +${minutes ?? '?'} min`,
        variant: 'primary',
        isReady: minutes !== null && reason !== null,
        // Compares with null instead of testing for truth, so a value of 0 minutes would still
        // count as a choice.
        run: () => minutes !== null && reason !== null && onConfirm(minutes, reason),
      }}
    >
      <div>
        <p className="mb-1.5 text-sm font-semibold">Tempo adicional necessário</p>
        <RadioGroup
          label="Tempo adicional necessário"
          options={alternative.minutes.map((each) => ({ value: each, label: `+${each} min` }))}
          value={minutes}
          onChange={setMinutes}
          columns={4}
        />
      </div>
      <div>
        <p className="mb-1.5 text-sm font-semibold">Motivo do atraso</p>
        <RadioGroup
          label="Motivo do atraso"
          options={asOptions(alternative.reasons)}
          value={reason}
          onChange={setReason}
          columns={2}
        />
      </div>
    </AnswerForm>
  );
}
