import { Refusal } from '@main/utils/errors';

import { cloudAccountService } from '../cloud-account.service';

/** Admits what the central server does for the restaurant at a marketplace: it alone holds the credentials for that. */
export function getServerToken(): string {
  const token = cloudAccountService.getAiToken();
  if (!token) {
    throw new Refusal(
      'O restaurante ainda não está conectado à conta na nuvem. Entre com ela antes de conectar a loja.',
    );
  }
  return token;
}
