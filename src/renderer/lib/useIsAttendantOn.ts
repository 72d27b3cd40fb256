import { IpcChannel } from '@shared/types/ipc.types';

import { useRequest } from './useRequest';

/** True if the AI attendant answers WhatsApp chats. False until the setting is loaded. */
export const useIsAttendantOn = (): boolean =>
  useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] }).data?.aiEnabled === true;
