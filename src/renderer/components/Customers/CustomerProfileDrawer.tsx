import { formatPhone, orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Drawer, IconButton, type Tab, Tabs, usePending } from '@renderer/ui';
import type { CustomerFields } from '@shared/schemas/customers';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Customer } from '@shared/types/records';
import { RotateCw } from 'lucide-react';
import { useState } from 'react';

import { CustomerAvatar } from './CustomerAvatar';
import { CustomerConversations } from './CustomerConversations';
import { CustomerForm } from './CustomerForm';
import { CustomerMarks } from './CustomerMarks';
import { CustomerOrders } from './CustomerOrders';

export type ProfileTab = 'data' | 'orders' | 'conversations';

const TABS: Tab<ProfileTab>[] = [
  { value: 'data', label: 'Dados' },
  { value: 'orders', label: 'Pedidos' },
  { value: 'conversations', label: 'Conversas' },
];

interface CustomerProfileDrawerProps {
  customer: Customer;
  tab: ProfileTab;
  onTabChange: (tab: ProfileTab) => void;
  /** Something about the customer was saved. */
  onUpdate: () => unknown;
  onClose: () => void;
}

/** What the restaurant knows of a customer: who they are, what they ordered and what was said. */
export function CustomerProfileDrawer({ customer, tab, onTabChange, onUpdate, onClose }: CustomerProfileDrawerProps) {
  const { invoke } = useIpc();
  // Only these are sent: an address that the attendant has taken down meanwhile stays.
  const [changes, setChanges] = useState<CustomerFields>({});
  const orders = useRequest(IpcChannel.CUSTOMERS_GET_ORDERS, [customer.id]);
  const conversations = useRequest(IpcChannel.CUSTOMERS_GET_CONVERSATIONS, [customer.id]);
  const figures = useRequest(IpcChannel.CUSTOMERS_RECALCULATE_STATS, [customer.id]);
  const history = [orders, conversations, figures];

  const [saving, save] = usePending(async () => {
    const answer = await orToast(
      invoke(IpcChannel.CUSTOMERS_UPDATE, { ...changes, id: customer.id }),
      'Erro ao salvar cliente',
    );
    if (answer === false) return;
    onUpdate();
    onClose();
  });

  return (
    <Drawer
      size="lg"
      title={
        <span className="flex items-center gap-3">
          <CustomerAvatar name={customer.name} className="rounded-md" />
          <span className="min-w-0 wrap-anywhere">{customer.name || 'Sem nome'}</span>
        </span>
      }
      description={
        <span className="flex items-center gap-1.5">
          {formatPhone(customer.phone)}
          <CustomerMarks {...customer} />
        </span>
      }
      onClose={onClose}
      onSubmit={save}
      closeOnBackdrop={Object.keys(changes).length === 0}
      busy={saving}
      footer={
        <>
          <Button onClick={onClose} disabled={saving}>
            Cancelar
          </Button>
          <Button variant="primary" type="submit" loading={saving}>
            Salvar Alterações
          </Button>
        </>
      }
    >
      <div className="relative">
        <Tabs label="Perfil do cliente" tabs={TABS} value={tab} onChange={onTabChange}>
          {tab === 'data' && (
            <CustomerForm
              customer={{ ...customer, ...figures.data, ...changes }}
              onChange={(change) => setChanges({ ...changes, ...change })}
            />
          )}
          {tab === 'orders' && <CustomerOrders request={orders} />}
          {tab === 'conversations' && <CustomerConversations request={conversations} />}
        </Tabs>
        <IconButton
          icon={RotateCw}
          label="Recarregar Histórico"
          loading={history.some(({ loading }) => loading)}
          onClick={() => history.forEach(({ reload }) => void reload())}
          className="absolute top-0 right-0 rounded-full"
        />
      </div>
    </Drawer>
  );
}
