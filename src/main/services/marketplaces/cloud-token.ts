/*
 * Supplies the cloud account's token for calls to the server, or throws a Refusal telling staff to
 * sign in again.
 */
import { Refusal } from '@main/utils/errors';

import { cloudAccountService } from '../cloud-account.service';

export function getServerToken(): string {
  const token = cloudAccountService.getAiToken();
  if (!token) {
    throw new Refusal(
      'O restaurante ainda não está conectado à conta na nuvem. Saia e entre de novo com e-mail e senha antes de conectar a loja.',
    );
  }
  return token;
}
