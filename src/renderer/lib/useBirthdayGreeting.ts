import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect } from 'react';
import { useNavigate } from 'react-router';

import { useAuthStore } from '../stores/auth-store';
import { type IpcClient, useIpc } from './ipc';

/** Shows a toast after the sign-in with the number of customers whose birthday is today. */
export function useBirthdayGreeting(): void {
  const user = useAuthStore((state) => state.user);
  const { invoke } = useIpc();
  const navigate = useNavigate();

  useEffect(() => {
    if (!user) return;
    let isCancelled = false;
    countBirthdays(invoke, new Date())
      .then((count) => {
        if (isCancelled || count === 0) return;
        toast.message(`🎂 ${count} cliente(s) fazem aniversário hoje!`, {
          description: 'Clique para ver a lista.',
          action: { label: 'Ver', onClick: () => void navigate('/customers?filter=birthday') },
        });
      })
      .catch((error: unknown) => console.error('Erro ao checar aniversários:', error));
    return () => {
      isCancelled = true;
    };
  }, [user, invoke, navigate]);
}

async function countBirthdays(invoke: IpcClient['invoke'], today: Date): Promise<number> {
  const { events } = await invoke(IpcChannel.NOTIFICATIONS_GET_CONFIG);
  if (!events.birthdays) return 0;
  const month = today.getMonth() + 1;
  const day = `${String(month).padStart(2, '0')}-${String(today.getDate()).padStart(2, '0')}`;
  let count = 0;
  let page = 0;
  let totalPages: number;
  do {
    page += 1;
    const list = await invoke(IpcChannel.CUSTOMERS_LIST, { birthdayMonth: month, page, limit: 100 });
    count += list.data.filter((customer) => customer.birthday?.endsWith(day)).length;
    totalPages = list.totalPages;
  } while (page < totalPages);
  return count;
}
