import { IpcChannel } from '@shared/types/ipc.types';

import { useRequest } from './useRequest';

/** Whether the virtual waiter answers in chats. Nothing says so before that is known. */
export const useVirtualWaiter = (): boolean =>
  useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] }).data?.aiEnabled === true;
