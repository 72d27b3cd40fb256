import { type RequestState, useRequest } from '@renderer/lib';
import type { Succeeded } from '@renderer/lib/errors';
import type { RequestOptions } from '@renderer/lib/useRequest';
import type { ChannelName, Channels } from '@shared/channels';

/** What has failed when the stock can't be read. */
export const READING_FAILURE = 'Erro ao buscar dados de estoque';

/** Follows the stock: what is sold, received or counted anywhere shows at once. */
export const useStockRequest = <C extends ChannelName>(
  channel: C,
  args: Parameters<Channels[C]> | null,
  options?: RequestOptions,
): RequestState<Succeeded<Awaited<ReturnType<Channels[C]>>>> =>
  useRequest(channel, args, { reloadOn: ['stock:updated'], ...options });
