import { readSetting, writeSetting } from '@main/db/settings';
import type { CloudAccount } from '@shared/schemas/cloud-account';
import type { Outcome } from '@shared/types/outcome';

import { APP_CONFIG } from '../config/app.config';
import { Refusal } from '../utils/errors';
import { savedSignIn } from './auth/saved-sign-in';
import { type CentralServer, centralServer, type SignInReply } from './cloud/central-server';
import { loggerService } from './logger.service';

/**
 * Stores the restaurant's cloud account on this computer, and sends requests about the account to the central server.
 */
export class CloudAccountService {
  private readonly central: CentralServer;

  constructor(central: CentralServer = centralServer) {
    this.central = central;
  }

  /**
   * Returns the stored cloud account. If there is none, or if it is damaged, returns undefined, and the program works
   * without the cloud.
   */
  getStoreData(): CloudAccount | undefined {
    return readSetting('license_data');
  }

  saveStoreData(record: CloudAccount): void {
    writeSetting('license_data', record);
  }

  getAiToken(): string | undefined {
    return this.getStoreData()?.token || undefined;
  }

  /** Returns the web menu's address, which ends with the readable `slug`, or with `userId` if there is no slug. */
  getMenuAddress(): { slug: string | null; userId: string | null; address: string | null } {
    const { slug, userId } = this.getStoreData() ?? {};
    const key = slug || userId;
    return {
      slug: slug || null,
      userId: userId || null,
      address: key ? `${APP_CONFIG.CARDAPIO_URL}/cardapio/${key}` : null,
    };
  }

  isOwnAccount({ userId, email }: SignInReply): boolean {
    const known = this.getStoreData();
    return userId === known?.userId || email?.toLowerCase() === known?.email?.toLowerCase();
  }

  /**
   * Returns the menu that was last uploaded, with its pictures. This signs in again, because only the response to a
   * sign-in contains the menu.
   */
  async fetchMenu(): Promise<SignInReply> {
    const saved = this.getAiToken() ? savedSignIn.read() : undefined;
    const answer = saved?.password ? await this.central.signIn({ ...saved, isRegister: false }) : undefined;
    if (answer?.kind === 'unanswered') throw new Refusal(answer.error);
    if (answer?.kind !== 'accepted' || !this.isOwnAccount(answer.reply)) {
      throw new Refusal(PICTURES_MISSING, { code: SIGN_IN_FIRST });
    }
    this.saveStoreData({ ...this.getStoreData(), token: answer.reply.token });
    return answer.reply;
  }

  async scheduleSupport(email: string, phone: string, subject: string): Promise<Outcome> {
    loggerService.info(
      'CloudAccount',
      `Agendando suporte para o e-mail: ${email}, fone: ${phone}, assunto: ${subject}`,
    );
    const answer = await this.central.scheduleSupport({ email, phone, subject });
    if (answer.kind === 'accepted') {
      loggerService.info('CloudAccount', 'Agendamento de suporte efetuado com sucesso no servidor');
      return { success: true };
    }
    const error = answer.error ?? 'Erro ao agendar suporte no servidor.';
    loggerService.error('CloudAccount', 'Erro ao agendar suporte via Main Process', error);
    return { success: false, error };
  }

  /** Asks the central server for a new address of the web menu, made from the restaurant's name. */
  async updateSlug(restaurantName: string): Promise<Outcome<{ slug: string }>> {
    const token = this.getAiToken();
    if (!token) {
      return {
        success: false,
        error:
          'O restaurante ainda não está conectado à conta na nuvem. Saia e entre de novo com e-mail e senha antes de atualizar o link.',
      };
    }
    loggerService.info('CloudAccount', `Atualizando slug para restaurante: ${restaurantName}`);
    const answer = await this.central.updateSlug(token, restaurantName);
    if (answer.kind === 'accepted') {
      // The record is read again, because a sign-in may have stored a new token in the meantime.
      const record = this.getStoreData() ?? {};
      const slug = answer.reply.slug || record.slug || '';
      this.saveStoreData({ ...record, slug });
      loggerService.info('CloudAccount', `Slug atualizado com sucesso no servidor: ${slug}`);
      return { success: true, slug };
    }
    const error = answer.error ?? 'Erro desconhecido ao atualizar o slug.';
    loggerService.error('CloudAccount', 'Erro ao atualizar o slug do cardápio digital', error);
    return { success: false, error };
  }
}

/** The error code of `fetchMenu` if the owner must sign in to the cloud account again. */
export const SIGN_IN_FIRST = 'sign_in_first';
const PICTURES_MISSING =
  'As fotos do cardápio ainda não estão neste computador. Saia e entre de novo com e-mail e senha para trazê-las da nuvem.';

export const cloudAccountService = new CloudAccountService();
