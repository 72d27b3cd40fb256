import { db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import type { CloudLink, MenuChoice } from '@shared/channels/auth';
import { users } from '@shared/db/schema';
import type { UnsentChange } from '@shared/schemas/cloud-account';
import bcrypt from 'bcrypt';
import { eq } from 'drizzle-orm';

import { isRefusal, messageOf, Refusal } from '../../utils/errors';
import { cloudAccountService } from '../cloud-account.service';
import type { CentralAnswer, CentralServer, SignInReply } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import { linkAccount } from './cloud-link';
import { unsentChanges } from './unsent-changes';

export const PASSWORD_COST = 10;
export const UNKNOWN_USER = 'Usuário não encontrado ou inativo';

/**
 * The refusal of a wrong e-mail or password. `silentLogin` recognises it by its code, and deletes saved credentials.
 */
export const wrongCredentials = (text: string): Refusal => new Refusal(text, { code: 'wrong_credentials' });

export type User = typeof users.$inferSelect;

export const findUser = (email: string): User | undefined =>
  db.select().from(users).where(eq(users.email, email)).get();

export const findUserById = (id: number): User | undefined => db.select().from(users).where(eq(users.id, id)).get();

export const hasUsers = (): boolean => db.select({ id: users.id }).from(users).limit(1).get() !== undefined;

/**
 * Signs users in to the cloud. If a user's account is changed on this computer while the cloud is answering, that
 * change stays.
 */
export class CloudSignIn {
  private readonly central: CentralServer;

  constructor(central: CentralServer) {
    this.central = central;
  }

  /** Signs in to the cloud, and updates the user's account on this computer. */
  async signIn(email: string, password: string, choice?: MenuChoice): Promise<CloudLink> {
    const userBefore = findUser(email.toLowerCase());
    const needsMenu = !cloudAccountService.getAiToken() || readSetting('backup_lacks_pictures');
    // The server sends the menu only if `isRegister` is present; true would create an account.
    const credentials = { email, password, ...(needsMenu && { isRegister: false }) };
    let answer = await this.central.signIn(credentials);
    if (answer.kind === 'unanswered') {
      loggerService.warn('Auth', `Primeira tentativa falhou: ${answer.error}. Retentando...`);
      answer = await this.central.signIn(credentials, 15_000);
    }
    switch (answer.kind) {
      case 'accepted':
        return this.saveUserAndLink(answer.reply, { email: email.toLowerCase(), password, userBefore, choice });
      case 'refused': {
        const error = answer.error ?? 'A nuvem não aceitou o e-mail ou a senha.';
        if (answer.wrongCredentials) throw wrongCredentials(error);
        loggerService.warn('Auth', `Servidor recusou sem falar das credenciais: ${error}`);
        return 'offline';
      }
      case 'unconfirmed':
        loggerService.warn('Auth', `Servidor respondeu mas sem sucesso: ${answer.error ?? 'sem motivo'}`);
        return 'offline';
      case 'unanswered':
        loggerService.warn('Auth', `Retry também falhou: ${answer.error}`);
        return 'offline';
    }
  }

  /**
   * Sends the cloud an account change or registration that it hasn't received yet. This happens at sign-in, because it
   * needs the user's password.
   */
  async sendUnsentChange(user: User, password: string, unsent: UnsentChange, choice?: MenuChoice): Promise<CloudLink> {
    const { name, email } = user;
    const first = unsent.isRegistration
      ? await this.central.signIn({ email, password, isRegister: true })
      : await this.sendChange(unsent, { name, email, password });
    if (first.kind === 'accepted') return this.link(user, password, first.reply, choice);
    if (first.kind === 'unanswered') return postpone(first.error);

    // The cloud may already have this change, if its reply got lost. It then refuses the change, but accepts the new
    // sign-in data.
    const second = await this.central.signIn({ email, password, ...(unsent.isRegistration && { isRegister: false }) });
    return second.kind === 'accepted' ? this.link(user, password, second.reply, choice) : postpone(second.error);
  }

  /**
   * Connects this computer to the cloud account after the cloud accepted `user` and `password`. If they've changed
   * locally meanwhile, queues that change.
   */
  link(user: User, password: string, reply: SignInReply, choice?: MenuChoice): CloudLink {
    return transaction(() => {
      const link = linkAccount(reply, choice);
      if (link !== 'connected') return link;
      unsentChanges.remove(user.id);
      const now = findUserById(user.id);
      // If the e-mail or password has changed here since the request was sent, the cloud must still get the new ones.
      if (now && (now.email !== user.email || now.passwordHash !== user.passwordHash)) {
        unsentChanges.add(user.id, { formerEmail: user.email, formerPassword: password });
      }
      return link;
    });
  }

  /** Signs in with the former e-mail and password, which the cloud still knows, and then sends the new ones. */
  private async sendChange(
    { formerEmail, formerPassword }: UnsentChange,
    { name, email, password }: { name: string; email: string; password: string },
  ): Promise<CentralAnswer<SignInReply>> {
    const oldPassword = formerPassword || password;
    const before = await this.central.signIn({ email: formerEmail ?? email, password: oldPassword });
    if (before.kind !== 'accepted' || !before.reply.token) return before;
    const change = { name, email, ...(formerPassword && { oldPassword, newPassword: password }) };
    const changed = await this.central.updateProfile(before.reply.token, change);
    return changed.kind === 'accepted' ? { ...before, reply: { ...before.reply, name, email } } : changed;
  }

  private async saveUserAndLink(
    reply: SignInReply,
    { email, password, userBefore, choice }: AcceptedSignIn,
  ): Promise<CloudLink> {
    // If the password is the same, its hash is kept, because a new hash would end all sessions of this user.
    const isSamePassword = userBefore && (await bcrypt.compare(password, userBefore.passwordHash));
    const passwordHash = isSamePassword ? userBefore.passwordHash : await bcrypt.hash(password, PASSWORD_COST);
    try {
      return transaction(() => {
        const user = userBefore && findUserById(userBefore.id);
        if (user ? !user.active : !mayCreateUser(reply, email)) throw wrongCredentials(UNKNOWN_USER);
        if (user && user.passwordHash !== userBefore.passwordHash) return linkAccount(reply, choice);
        if (user) {
          db.update(users).set({ passwordHash }).where(eq(users.id, user.id)).run();
          return this.link({ ...user, passwordHash }, password, reply, choice);
        }
        const name = reply.name || 'Administrador';
        const created = db.insert(users).values({ name, email, passwordHash, role: 'admin' }).returning().get();
        loggerService.info('Auth', `Usuário local ${email} criado com sucesso a partir do login na nuvem.`);
        unsentChanges.add(created.id, { isRegistration: true });
        return this.link(created, password, reply, choice);
      });
    } catch (error) {
      if (isRefusal(error)) throw error;
      loggerService.warn('Auth', `Falha ao atualizar a conta local a partir da nuvem: ${messageOf(error)}`);
      return 'offline';
    }
  }
}

interface AcceptedSignIn {
  email: string;
  password: string;
  userBefore: User | undefined;
  choice: MenuChoice | undefined;
}

function postpone(error: string | undefined): CloudLink {
  loggerService.warn('Auth', `A conta na nuvem continua desatualizada: ${error ?? 'sem motivo'}`);
  return 'offline';
}

function mayCreateUser({ userId }: SignInReply, email: string): boolean {
  if (!hasUsers()) return true;
  const isOwnAccount = Boolean(userId) && userId === cloudAccountService.getStoreData()?.userId;
  return isOwnAccount && !unsentChanges.isFormerEmail(email);
}
