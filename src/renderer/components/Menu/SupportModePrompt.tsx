import { makeSupportModeKey, useSupportModeStore } from '@renderer/lib';
import { Button, Dialog, Field, TextInput, toast } from '@renderer/ui';
import { KeyRound } from 'lucide-react';
import { useState } from 'react';

interface SupportModePromptProps {
  onUnlocked: () => void;
  onCancel: () => void;
}

/** Asks for a code that ZarnFood's support staff know. It unlocks their tools in the menu editor. */
export function SupportModePrompt({ onUnlocked, onCancel }: SupportModePromptProps) {
  const enableSupportMode = useSupportModeStore((state) => state.enableSupportMode);
  const [code, setCode] = useState('');

  function unlock() {
    if (code !== makeSupportModeKey()) {
      setCode('');
      return toast.error('Chave de segurança inválida!');
    }
    enableSupportMode();
    toast.success('Modo suporte ativo com sucesso!');
    onUnlocked();
  }

  return (
    <Dialog
      title="Modo Suporte"
      icon={KeyRound}
      size="sm"
      onClose={onCancel}
      onSubmit={unlock}
      footer={
        <>
          <Button onClick={onCancel}>Cancelar</Button>
          <Button variant="primary" type="submit">
            Confirmar
          </Button>
        </>
      }
    >
      <Field label="Digite a chave de segurança dinâmica de 6 dígitos:">
        <TextInput
          type="password"
          inputMode="numeric"
          autoComplete="off"
          placeholder="Chave de segurança"
          maxLength={6}
          value={code}
          onChange={setCode}
        />
      </Field>
    </Dialog>
  );
}
