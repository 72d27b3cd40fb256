import { STATUS_CODES } from 'node:http';

import { Refusal } from '@main/utils/errors';
import { isRecord } from '@shared/utils/json';

import { acceptedBy, type CentralAnswer } from '../cloud/central-server';

/** What a pairing asked for. `failed` is said where the central server answers with an error and without a reason. */
export function replyOf<Reply>(answer: CentralAnswer<Reply>, declined: string, failed = declined): Reply {
  if ('status' in answer && answer.status && answer.status >= 400) {
    const reason = isRecord(answer.answer) && answer.answer.error;
    if (!reason) throw new Refusal(`${failed}: ${STATUS_CODES[answer.status] ?? answer.status}`);
  }
  return acceptedBy(answer, declined);
}
