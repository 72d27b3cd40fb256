import { Refusal } from '@main/utils/errors';

import { cloudAccountService } from '../cloud-account.service';

/**
 * Returns the token for requests to the central server. It is the same token as for the AI. Stores are paired through
 * that server, because only it has ZarnFood's credentials at the marketplaces.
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
