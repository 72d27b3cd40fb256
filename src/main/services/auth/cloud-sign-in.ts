import { db, transaction } from '@main/db';
import { categories, users } from '@shared/db/schema';
import type { CloudAccount, UnsentChange } from '@shared/schemas/cloud-account';
import bcrypt from 'bcrypt';
import { eq } from 'drizzle-orm';

import { messageOf, Refusal } from '../../utils/errors';
import { cloudAccountService } from '../cloud-account.service';
import type { CentralAnswer, CentralServer, SignInReply } from '../cloud/central-server';
import { restoreFromCloud } from '../cloud/restore';
import { loggerService } from '../logger.service';
import { unsentChanges } from './unsent-changes';

export const PASSWORD_COST = 10;
export const UNKNOWN_USER = 'Usuário não encontrado ou inativo';

/** The words by which the central server says that the credentials themselves are wrong. */
const WRONG_CREDENTIALS = /Senha|E-mail|autenticação/;

type User = typeof users.$inferSelect;

export const findUser = (email: string): User | undefined =>
  db.select().from(users).where(eq(users.email, email)).get();

export const hasUsers = (): boolean => db.select({ id: users.id }).from(users).limit(1).get() !== undefined;

/** The cloud's part of a sign-in. The restaurant signs in without it whenever it can't be reached. */
export class CloudSignIn {
  private readonly central: CentralServer;

  constructor(central: CentralServer) {
    this.central = central;
  }

  /** Brings this computer in line with the account in the cloud; fails only where the credentials are refused. */
  async signIn(email: string, password: string): Promise<void> {
    // On a new computer this stands for the registration, whose answer carries the menu.
    const credentials = { email, password, ...(!hasUsers() && { isRegister: false }) };
    let answer = await this.central.signIn(credentials);
    if (answer.kind === 'unanswered') {
      loggerService.warn('Auth', `Primeira tentativa falhou: ${answer.error}. Retentando...`);
      answer = await this.central.signIn(credentials, 15_000);
    }
    switch (answer.kind) {
      case 'accepted':
        return this.adopt(answer.reply, email.toLowerCase(), password);
      case 'refused': {
        const error = answer.error ?? 'Falha na autenticação no servidor central';
        if (WRONG_CREDENTIALS.test(error)) throw new Refusal(error);
        return loggerService.warn('Auth', `Servidor recusou sem falar das credenciais: ${error}`);
      }
      case 'declined':
        return loggerService.warn('Auth', `Servidor respondeu mas sem sucesso: ${answer.error ?? 'sem motivo'}`);
      case 'unanswered':
        return loggerService.warn('Auth', `Retry também falhou: ${answer.error}`);
    }
  }

  /** Tells the cloud what it missed, now that the password is known. Whatever it says, this sign-in is good. */
  async catchUp(user: User, password: string, missed: UnsentChange): Promise<void> {
    const { id, name, email } = user;
    const first = missed.isRegistration
      ? await this.central.signIn({ email, password, isRegister: true })
      : await this.sendChange(missed, { name, email, password });
    if (first.kind === 'accepted') return this.connect(id, first.reply);
    if (first.kind === 'unanswered') return this.postpone(first.error);

    // An earlier answer may have been lost on its way: the cloud refuses the same again, but knows the account by now.
    const second = await this.central.signIn({ email, password, ...(missed.isRegistration && { isRegister: false }) });
    if (second.kind === 'accepted') this.connect(id, second.reply);
    else this.postpone(second.error);
  }

  /** The account is changed from within, by whoever it was before. */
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

  private postpone(error: string | undefined): void {
    loggerService.warn('Auth', `A conta na nuvem continua desatualizada: ${error ?? 'sem motivo'}`);
  }

  private connect(userId: number, reply: SignInReply): void {
    try {
      transaction(() => {
        keepAccount(reply);
        unsentChanges.remove(userId);
      });
    } catch (error) {
      this.postpone(messageOf(error));
    }
  }

  /** Not everybody with an account at the central server works here. */
  private async adopt(reply: SignInReply, email: string, password: string): Promise<void> {
    const passwordHash = await bcrypt.hash(password, PASSWORD_COST);
    let isOurs = true;
    try {
      transaction(() => {
        const user = findUser(email);
        isOurs = user ? user.active : isOurAccount(reply, email);
        if (!isOurs) return;
        keepAccount(reply);
        if (user) {
          db.update(users).set({ passwordHash }).where(eq(users.id, user.id)).run();
          return;
        }
        const name = reply.name || 'Administrador';
        db.insert(users).values({ name, email, passwordHash, role: 'admin' }).run();
        loggerService.info('Auth', `Usuário local ${email} criado com sucesso a partir do login na nuvem.`);
      });
    } catch (error) {
      loggerService.warn('Auth', `Falha ao atualizar a conta local a partir da nuvem: ${messageOf(error)}`);
    }
    if (!isOurs) throw new Refusal(UNKNOWN_USER);
  }
}

/** The first to sign in on a new computer, or the restaurant's own account under a new e-mail. */
function isOurAccount({ userId }: SignInReply, email: string): boolean {
  if (!hasUsers()) return true;
  return (
    Boolean(userId) && userId === cloudAccountService.getStoreData()?.userId && !unsentChanges.isFormerEmail(email)
  );
}

/**
 * The record and the menu belong together: an upload under a new record would replace the cloud's menu with whatever
 * stands here. So a restaurant that has no menu yet takes over the one that comes with the answer.
 */
function keepAccount(reply: SignInReply): void {
  cloudAccountService.saveStoreData(accountOf(reply));
  const hasMenu = db.select({ id: categories.id }).from(categories).limit(1).get() !== undefined;
  if (reply.digitalMenuConfig && !hasMenu) restoreFromCloud(reply);
}

/** The menu has its own tables: the record is read at every call to the cloud. */
export function accountOf(reply: SignInReply): CloudAccount {
  const account: CloudAccount = { ...reply };
  delete account.digitalMenuConfig;
  delete account.digitalMenuCategories;
  return account;
}
