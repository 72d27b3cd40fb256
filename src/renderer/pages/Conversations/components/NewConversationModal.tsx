/*
 * Asks for a phone number and an optional name and starts a chat through the conversation store.
 * The dialog closes only on success; a failure is shown inside the form.
 */
import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { errorText } from '@renderer/lib';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { Field, Notice, TextInput } from '@renderer/ui';
import { Phone, UserRound } from 'lucide-react';
import { useState } from 'react';

/** Begins a chat with a phone number, also if that customer has never written. */
export function NewConversationModal({ onClose }: { onClose: () => void }) {
  const startConversation = useConversationStore((state) => state.startConversation);
  const [phone, setPhone] = useState('');
  const [name, setName] = useState('');
  const [failure, setFailure] = useState('');

  // Errors are caught here and don't reach `RecordDialog`. Because `onClose` comes after the
  // awaited call, a failure leaves the dialog open with the typed phone and name intact.
  async function start() {
    // Removes the message of an earlier attempt, so it isn't shown while a new one is running.
    setFailure('');
    try {
      await startConversation(phone, name);
      onClose();
    } catch (error) {
      // The log gets the error itself, while staff see only the text that `errorText` makes of it.
      console.error('Failed to start conversation', error);
      setFailure(errorText(error));
    }
  }

  // Submitting is blocked while the phone is empty. The name may stay empty and is then passed on
  // as an empty string.
  return (
    <RecordDialog
      size="sm"
      title="Iniciar Nova Conversa"
      submitLabel="Iniciar Conversa"
      savingLabel="Iniciando..."
      disabled={!phone}
      onClose={onClose}
      onSubmit={start}
    >
      {() => (
        <div className="space-y-4">
          <Field label="Telefone (WhatsApp)" required>
            <TextInput
              type="tel"
              icon={Phone}
              value={phone}
              onChange={setPhone}
              placeholder="Ex: 21999999999"
              autoComplete="off"
            />
          </Field>
          <Field label="Nome do Cliente (Opcional)">
            <TextInput
              icon={UserRound}
              value={name}
              onChange={setName}
              placeholder="Ex: Marina Duarte"
              autoComplete="off"
            />
          </Field>
          {failure && <Notice tone="danger">{failure}</Notice>}
        </div>
      )}
    </RecordDialog>
  );
}
