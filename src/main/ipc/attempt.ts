import type { Outcome } from '@shared/types/outcome';

import { loggerService } from '../services/logger.service';
import { messageOf } from '../utils/errors';

type Data = object | void;
type Answer<D extends Data> = Outcome<D extends object ? D : object>;

/** Runs what a request asks for and turns a failure into a logged answer that carries its message. */
export async function attempt<D extends Data>(
  module: string,
  failure: string,
  action: () => D | Promise<D>,
): Promise<Answer<D>> {
  try {
    return { success: true, ...(await action()) } as Answer<D>;
  } catch (error) {
    loggerService.error(module, failure, error);
    return { success: false, error: messageOf(error) };
  }
}
