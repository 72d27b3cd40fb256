import { Refusal } from '@main/utils/errors';

import { cloudAccountService } from '../cloud-account.service';

/** The token for the central server. Only this server has ZarnFood's credentials at iFood and 99Food. */
export function getServerToken(): string {
  const token = cloudAccountService.getAiToken();
  if (!token) {
    throw new Refusal(
      'O restaurante ainda não está conectado à conta na nuvem. Saia e entre de novo com e-mail e senha antes de conectar a loja.',
    );
  }
  return token;
}
