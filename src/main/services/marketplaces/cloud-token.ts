import { Refusal } from '@main/utils/errors';

import { cloudAccountService } from '../cloud-account.service';

/**
 * Returns the token for requests to the central server. Staff need this server to connect a store at iFood or 99Food,
 * because only the server has ZarnFood's credentials there.
 */
export function getServerToken(): string {
  const token = cloudAccountService.getAiToken();
  if (!token) {
    throw new Refusal(
      'O restaurante ainda não está conectado à conta na nuvem. Saia e entre de novo com e-mail e senha antes de conectar a loja.',
    );
  }
  return token;
}
