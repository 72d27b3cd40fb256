import { type RequestState, useRequest } from '@renderer/lib';
import type { Succeeded } from '@renderer/lib/errors';
import type { RequestOptions } from '@renderer/lib/useRequest';
import type { ChannelName, Channels } from '@shared/channels';

export const READING_FAILURE = 'Erro ao buscar dados de estoque';

/** Like `useRequest`, but loads the data again whenever the stock changes, for example because of a sale. */
export const useStockRequest = <C extends ChannelName>(
  channel: C,
  args: Parameters<Channels[C]> | null,
  options?: RequestOptions,
): RequestState<Succeeded<Awaited<ReturnType<Channels[C]>>>> =>
  useRequest(channel, args, { reloadOn: ['stock:updated'], ...options });
