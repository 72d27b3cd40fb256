import { orToast, useIpc } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, Dialog, Field, TextInput, toast, usePending } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Customer } from '@shared/types/records';
import { useRef, useState } from 'react';

interface NewCustomerModalProps {
  initialName?: string;
  initialPhone?: string;
  /** True if the customer is needed for a delivery. The address is then required. */
  isDelivery: boolean;
  onSave: (customer: Customer) => void;
  onClose: () => void;
}

/** Adds a customer during a sale, or updates the stored customer who has this phone number. */
export function NewCustomerModal({
  initialName = '',
  initialPhone = '',
  isDelivery,
  onSave,
  onClose,
}: NewCustomerModalProps) {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);
  const [name, setName] = useState(initialName);
  const [phone, setPhone] = useState(initialPhone);
  const [address, setAddress] = useState('');
  const [saving, save] = usePending(register);
  const addressField = useRef<HTMLInputElement>(null);

  async function register() {
    const street = address.trim();
    if (!name.trim() || !phone.trim()) return toast.invalid('Nome e telefone são obrigatórios');
    if (isDelivery && !street) return toast.invalid('O endereço é obrigatório para pedidos de entrega');
    const addresses = street ? [{ id: String(Date.now()), label: 'Principal', street, default: true }] : [];
    const typed = { name: name.trim(), phone: phone.trim(), addresses: JSON.stringify(addresses) };
    const create = (keep?: 'name') =>
      orToast(invoke(IpcChannel.CUSTOMERS_CREATE, typed, keep), 'Erro ao cadastrar cliente');
    let customer = await create('name');
    if (customer && customer.hasOtherName) {
      const isSure = await confirm({
        title: `Este telefone já é de ${customer.name}`,
        description: `O nome passa a ser ${typed.name}. Pedidos e endereços anteriores continuam no cadastro.`,
        confirmText: 'Mudar o Nome',
        cancelText: 'Voltar',
        variant: 'warning',
      });
      if (!isSure) return;
      customer = await create();
    }
    if (!customer) return;
    toast.success('Cliente cadastrado!');
    onSave(customer);
    onClose();
  }

  return (
    <Dialog
      size="sm"
      title="Novo Cliente"
      onClose={onClose}
      onSubmit={save}
      busy={saving}
      initialFocus={initialName && initialPhone ? addressField : undefined}
      footer={
        <>
          <Button size="lg" onClick={onClose} disabled={saving}>
            Cancelar
          </Button>
          <Button size="lg" variant="primary" type="submit" disabled={saving}>
            {saving ? 'Salvando...' : 'Cadastrar'}
          </Button>
        </>
      }
    >
      <div className="space-y-4">
        <Field label="Nome" required>
          <TextInput value={name} onChange={setName} autoComplete="off" />
        </Field>
        <Field label="Telefone" required>
          <TextInput type="tel" value={phone} onChange={setPhone} autoComplete="off" />
        </Field>
        <Field label={isDelivery ? 'Endereço (Obrigatório para Entrega)' : 'Endereço (opcional)'} required={isDelivery}>
          <TextInput
            ref={addressField}
            value={address}
            onChange={setAddress}
            autoComplete="off"
            placeholder="Rua, número, complemento, bairro"
          />
        </Field>
      </div>
    </Dialog>
  );
}
