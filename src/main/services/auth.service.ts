import { db, transaction } from '@main/db';
import type { AdminRegistration, ProfileChange, Session, SessionUser, TokenCheck } from '@shared/channels/auth';
import { users, waiters } from '@shared/db/schema';
import type { Outcome } from '@shared/types/outcome';
import bcrypt from 'bcrypt';
import { eq } from 'drizzle-orm';

import { messageOf, Refusal } from '../utils/errors';
import { accountOf, CloudSignIn, findUser, hasUsers, PASSWORD_COST, UNKNOWN_USER } from './auth/cloud-sign-in';
import { savedSignIn } from './auth/saved-sign-in';
import { signToken, verifyToken } from './auth/session-token';
import { unsentChanges } from './auth/unsent-changes';
import { cloudAccountService } from './cloud-account.service';
import { type CentralServer, centralServer, type SignInReply } from './cloud/central-server';
import { restoreFromCloud } from './cloud/restore';
import { loggerService } from './logger.service';
import { store } from './store.service';

/** A saved sign-in that fails with one of these never works again. */
const USELESS_CREDENTIALS = /Senha|E-mail|autenticação|não encontrado/;

/** Who works here, and with which password. The local accounts decide; the cloud's keep them in line. */
export class AuthService {
  private readonly central: CentralServer;
  private readonly cloud: CloudSignIn;

  constructor(central: CentralServer = centralServer) {
    this.central = central;
    this.cloud = new CloudSignIn(central);
  }

  /** `remember` keeps the credentials for this computer's window, which then signs in by itself. */
  async login(email: string, password: string, { remember = true } = {}): Promise<Session> {
    loggerService.info('Auth', `Login attempt for: ${email}`);
    const address = email.toLowerCase();
    const known = findUser(address);
    const missedByCloud = known && unsentChanges.of(known.id);
    if (!missedByCloud) await this.cloud.signIn(email, password);

    const user = findUser(address);
    if (!user?.active) throw new Refusal(UNKNOWN_USER);
    if (!(await bcrypt.compare(password, user.passwordHash))) throw new Refusal('Senha incorreta');
    if (missedByCloud) await this.cloud.catchUp(user, password, missedByCloud);

    if (remember) keepSignIn(address, password);
    const { id, name, role } = user;
    const token = await signToken({ id, email: user.email, role });
    db.update(users).set({ lastLoginAt: new Date().toISOString() }).where(eq(users.id, id)).run();
    return { token, user: { id, name, email: user.email, role } };
  }

  /** Signs in as whoever did so last on this computer. */
  async silentLogin(): Promise<Outcome<Session>> {
    loggerService.info('Auth', 'Iniciando tentativa de login silencioso...');
    const saved = savedSignIn.read();
    if (!saved) {
      loggerService.warn('Auth', 'silentLogin - Nenhuma credencial salva no banco de dados local.');
      return { success: false, error: 'Sem credenciais salvas' };
    }
    loggerService.info('Auth', `silentLogin - Executando login automático para: ${saved.email}`);
    try {
      return { success: true, ...(await this.login(saved.email, saved.password)) };
    } catch (error) {
      const message = messageOf(error) || 'Falha no login automático';
      loggerService.error('Auth', `Falha no login silencioso: ${message}`);
      if (USELESS_CREDENTIALS.test(message)) {
        store.delete('token');
        store.delete('user');
        savedSignIn.forget();
        loggerService.info('Auth', 'Login salvo removido: as credenciais não valem mais.');
      }
      return { success: false, error: message };
    }
  }

  /** Whom a session token names, as long as that person still works here. */
  async validateToken(token: string): Promise<TokenCheck> {
    let holder: Awaited<ReturnType<typeof verifyToken>>;
    try {
      holder = await verifyToken(token);
    } catch (error) {
      loggerService.error('Auth', `Falha na validação do token: ${messageOf(error)}`);
      return { valid: false };
    }
    const user = holder.email ? findTokenUser(holder.id, holder.email) : findTeamMember(holder.id);
    if (!user) {
      loggerService.warn('Auth', `Usuário/Garçom não encontrado para ID: ${holder.id}`);
      return { valid: false };
    }
    loggerService.info('Auth', `Token válido para: ${user.name} (${user.role})`);
    return { valid: true, user };
  }

  /** Whether nobody can sign in yet. */
  isFirstRun(): boolean {
    return !hasUsers();
  }

  /** The first run's account: the administrator, in the cloud too, and the team member who holds the PIN. */
  async registerAdmin({ name, email, password, pin, isRegister }: AdminRegistration): Promise<void> {
    if (!email || !password) throw new Refusal('Preencha e-mail e senha');
    if (!/^\d+$/.test(pin)) throw new Refusal('O PIN deve conter apenas números');
    const address = email.toLowerCase();
    if (isRegister && findUser(address)) throw new Refusal('Usuário já existe localmente');

    loggerService.info('Auth', `Registrando ou verificando administrador via Main Process: ${address}`);
    const answer = await this.central.signIn({ email: address, password, isRegister: Boolean(isRegister) });
    if (answer.kind === 'refused') {
      const error = answer.error ?? `Erro do servidor (${answer.status})`;
      loggerService.error('Auth', `Registro recusado pelo servidor: ${error}`);
      throw new Refusal(error);
    }
    const reply = answer.kind === 'accepted' ? answer.reply : undefined;
    if (reply) loggerService.info('Auth', 'Registro/Verificação de administrador efetuado com sucesso no servidor');
    else loggerService.warn('Auth', `Registro segue offline: ${'error' in answer ? answer.error : 'sem motivo'}`);

    const passwordHash = await bcrypt.hash(password, PASSWORD_COST);
    const pinHash = await bcrypt.hash(pin, PASSWORD_COST);
    const adminId = transaction(() => {
      const admin = saveAdministrator(address, name || reply?.name, passwordHash);
      saveAdministratorPin(admin.name, pinHash);
      savedSignIn.follow(address, { password });
      unsentChanges.add(admin.id, { isRegistration: true });
      if (!reply) cloudAccountService.saveStoreData({ ...cloudAccountService.getStoreData(), email: address });
      return admin.id;
    });
    if (reply) connectToCloud(adminId, { ...reply, email: address });
  }

  async changePassword(userId: number, oldPassword: string, newPassword: string): Promise<void> {
    const user = findUserById(userId);
    if (!user) throw new Refusal('Usuário não encontrado');
    if (!(await bcrypt.compare(oldPassword, user.passwordHash))) throw new Refusal('Senha antiga incorreta');
    const passwordHash = await bcrypt.hash(newPassword, PASSWORD_COST);
    transaction(() => {
      db.update(users).set({ passwordHash }).where(eq(users.id, userId)).run();
      unsentChanges.add(userId, { formerPassword: oldPassword });
      savedSignIn.follow(user.email, { password: newPassword });
    });
  }

  /** A change that the cloud can't be told now is told at the next sign-in. */
  async updateProfile({ userId, name, email, oldPassword, newPassword }: ProfileChange): Promise<SessionUser> {
    const address = email?.toLowerCase() || undefined;
    const user = findUserById(userId);
    if (!user) throw new Refusal('Usuário local não encontrado');
    const isNewAddress = address !== undefined && address !== user.email;
    if (isNewAddress && findUser(address)) throw new Refusal('E-mail já está em uso localmente');
    let passwordHash: string | undefined;
    if (newPassword) {
      if (!oldPassword) throw new Refusal('Senha atual é obrigatória para alteração');
      if (!(await bcrypt.compare(oldPassword, user.passwordHash))) throw new Refusal('Senha atual incorreta');
      passwordHash = await bcrypt.hash(newPassword, PASSWORD_COST);
    }

    const isInCloud = await this.updateCloudProfile(userId, { name, email: address, oldPassword, newPassword });
    const changed = { name: name || user.name, email: address ?? user.email };
    transaction(() => {
      db.update(users)
        .set({ ...changed, passwordHash })
        .where(eq(users.id, userId))
        .run();
      savedSignIn.follow(user.email, { email: address, password: newPassword });
      if (!isInCloud && (isNewAddress || newPassword)) {
        unsentChanges.add(userId, {
          formerEmail: isNewAddress ? user.email : undefined,
          formerPassword: newPassword ? oldPassword : undefined,
        });
      }
    });
    return { id: userId, ...changed, role: user.role };
  }

  /** Answers whether the cloud took the change; fails where it refuses it. */
  private async updateCloudProfile(userId: number, change: Omit<ProfileChange, 'userId'>): Promise<boolean> {
    const token = cloudAccountService.getAiToken();
    // The cloud doesn't know the password of an account that is still behind: the next sign-in sends everything.
    if (!token || unsentChanges.of(userId)) return false;

    loggerService.info('Auth', `Atualizando perfil na nuvem para userId ${userId}...`);
    const answer = await this.central.updateProfile(token, change);
    if (answer.kind === 'accepted') {
      const { name, email } = answer.reply.user ?? {};
      const record = cloudAccountService.getStoreData();
      cloudAccountService.saveStoreData({ ...record, name: name ?? record?.name, email: email ?? record?.email });
      return true;
    }
    const error = answer.error ?? 'A alteração não foi aceita na nuvem';
    loggerService.warn('Auth', `Falha ao atualizar na nuvem (operando modo local/offline): ${error}`);
    if (answer.kind === 'refused' && (answer.status === 400 || answer.status === 401)) throw new Refusal(error);
    return false;
  }
}

/**
 * All of it or nothing: connected without its menu, this computer would empty the cloud's copy at the next upload.
 * Where it fails, the account works here alone and the next sign-in tries again.
 */
function connectToCloud(adminId: number, reply: SignInReply): void {
  transaction(() => {
    cloudAccountService.saveStoreData(accountOf(reply));
    unsentChanges.remove(adminId);
    if (!reply.digitalMenuConfig) return;
    loggerService.info('Auth', 'Importando configurações do restaurante e cardápio digital do servidor...');
    restoreFromCloud(reply);
    loggerService.info('Auth', 'Restauração do cardápio digital e restaurante concluída com sucesso!');
  });
}

function keepSignIn(email: string, password: string): void {
  try {
    savedSignIn.keep(email, password);
    loggerService.info('Auth', `Credenciais de login salvas para autologin: ${email}`);
  } catch (error) {
    loggerService.warn('Auth', `Erro ao salvar credenciais para autologin no SQLite: ${messageOf(error)}`);
  }
}

const findUserById = (id: number) => db.select().from(users).where(eq(users.id, id)).get();

function findTokenUser(tokenId: number, tokenEmail: string): SessionUser | undefined {
  const user = findUserById(tokenId);
  if (!user?.active || user.email !== tokenEmail) return undefined;
  const { id, name, email, role } = user;
  return { id, name, email, role };
}

function findTeamMember(tokenId: number): SessionUser | undefined {
  const member = db.select().from(waiters).where(eq(waiters.id, tokenId)).get();
  if (!member?.active) return undefined;
  const { id, name, role } = member;
  return { id, name, email: '', role };
}

function saveAdministrator(email: string, givenName: string | undefined, passwordHash: string) {
  const current = findUser(email);
  const name = givenName || current?.name || 'Administrador';
  return db
    .insert(users)
    .values({ name, email, passwordHash, role: 'admin' })
    .onConflictDoUpdate({ target: users.email, set: { name, passwordHash } })
    .returning()
    .get();
}

/** The owner passes the cash register's PIN checks as a team member. */
function saveAdministratorPin(name: string, pin: string): void {
  const member = db.select({ id: waiters.id }).from(waiters).where(eq(waiters.role, 'admin')).limit(1).get();
  if (member) db.update(waiters).set({ name, pin, active: true }).where(eq(waiters.id, member.id)).run();
  else db.insert(waiters).values({ name, pin, role: 'admin' }).run();
}

export const authService = new AuthService();
