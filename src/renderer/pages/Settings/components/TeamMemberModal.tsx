/*
 * Form for adding a team member or editing an existing one; whether `member` is given decides the
 * texts, the checks and the request. Name, role and status go through `useChanges`, which supplies
 * both the full values and the changes, while the PIN has its own state and joins them when
 * saving. A save checks the input, sends one request, and on success shows a toast, closes the
 * dialog and then calls `onSaved`. The role labels also serve other code through `roleLabel`.
 */
import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { orToast, useIpc } from '@renderer/lib';
import { useChanges } from '@renderer/lib/useChanges';
import { Field, Select, TextInput, toast } from '@renderer/ui';
import type { TeamMember } from '@shared/channels/comanda';
import { IpcChannel } from '@shared/types/ipc.types';
import type { StaffRole } from '@shared/types/values';
import { useRef, useState } from 'react';

const ROLES = [
  { value: 'operator', label: 'Garçom' },
  { value: 'cashier', label: 'Caixa' },
  { value: 'admin', label: 'Gerente' },
] as const;

/**
 * A role that is not in ROLES gets the first entry's label: 'admin' gives 'Gerente', while an
 * unlisted role gives 'Garçom'. Reordering ROLES therefore changes this fallback.
 */
export const roleLabel = (role: StaffRole): string => (ROLES.find(({ value }) => value === role) ?? ROLES[0]).label;

const STATUSES = [
  { value: true, label: 'Ativo' },
  { value: false, label: 'Inativo' },
];

interface TeamMemberModalProps {
  /** The team member to edit. Undefined to add a new one. */
  member?: TeamMember;
  onClose: () => void;
  onSaved: () => Promise<unknown>;
}

export function TeamMemberModal({ member, onClose, onSaved }: TeamMemberModalProps) {
  const { invoke } = useIpc();
  // These defaults fill the form for a new member: an empty name, 'operator' and active. They
  // apply to undefined fields, so a stored `active: false` stays false.
  const { name: storedName = '', role: storedRole = 'operator', active: isStillActive = true } = member ?? {};
  const { values, changes, change } = useChanges({ name: storedName, role: storedRole, active: isStillActive });
  const { name, role, active } = values;
  // Starts empty when editing too, so the form never shows a stored PIN.
  const [pin, setPin] = useState('');
  const firstField = useRef<HTMLInputElement>(null);

  async function save() {
    // A name of spaces counts as missing, but the name is sent as typed, not trimmed. An empty PIN
    // stops the save just for a new member.
    if (!name.trim() || (!member && !pin)) return toast.invalid('Nome e PIN são obrigatórios');
    // An update sends the id with `changes`, an addition sends all `values`. The PIN goes along in
    // both cases, as an empty string if nothing was typed while editing.
    const request = member
      ? invoke(IpcChannel.COMANDA_UPDATE_WAITER, { id: member.id, data: { ...changes, pin } })
      : invoke(IpcChannel.COMANDA_ADD_WAITER, { ...values, pin });
    // On a failed request the function ends here, so the dialog stays open with what the user
    // typed.
    if (!(await orToast<{ success: boolean }>(request, 'Erro ao salvar membro da equipe'))) return;
    toast.success(member ? 'Membro da equipe atualizado' : 'Membro adicionado');
    // Closing comes before `onSaved`, so the dialog doesn't stay on screen while the caller
    // finishes its own work.
    onClose();
    await onSaved();
  }

  return (
    <RecordDialog
      title={member ? 'Editar Acesso' : 'Novo Acesso'}
      submitLabel="Salvar Acesso"
      savingLabel="Salvando..."
      initialFocus={firstField}
      onClose={onClose}
      onSubmit={save}
    >
      {() => (
        <div className="space-y-4">
          <Field label="Nome do Colaborador">
            <TextInput
              ref={firstField}
              value={name}
              onChange={(typed) => change({ name: typed })}
              placeholder="Ex: João da Silva"
            />
          </Field>
          <Field
            label="PIN de Acesso"
            hint={
              pin
                ? !/^\d{4,6}$/.test(pin) && 'Use de 4 a 6 números, para poder digitar o PIN no caixa e nos celulares.'
                : member && 'O PIN não será alterado a menos que você digite um novo.'
            }
          >
            <TextInput
              type="password"
              inputMode="numeric"
              // With any other value, the browser would fill in the signed-in manager's own password.
              autoComplete="new-password"
              value={pin}
              onChange={setPin}
              placeholder={member ? 'Digite apenas para alterar...' : 'Ex: 1234'}
            />
          </Field>
          <div className="grid gap-4 sm:grid-cols-2">
            <Field label="Cargo">
              <Select options={ROLES} value={role} onChange={(chosen) => change({ role: chosen })} />
            </Field>
            <Field label="Status">
              <Select options={STATUSES} value={active} onChange={(isActive) => change({ active: isActive })} />
            </Field>
          </div>
        </div>
      )}
    </RecordDialog>
  );
}
