/*
 * Decides whether a sign-in, a registration or an account change is accepted, by weighing the
 * bcrypt hash in `users` against the central server's answer. A sign-in runs `identify` inside the
 * guess guard, and then saves the credentials and opens a session. Cloud work goes through
 * `CloudSignIn`, which may create or update the local user, so rows are read again after it.
 * Changes the cloud hasn't taken are recorded in `unsentChanges`, and the next sign-in with the
 * right password sends them. Hashing and requests come before each transaction, because the
 * transaction callbacks are synchronous.
 */
import { db, transaction } from '@main/db';
import type { AdminRegistration, CloudLink, MenuChoice, ProfileChange, Session } from '@shared/channels/auth';
import { users, waiters } from '@shared/db/schema';
import type { UnsentChange } from '@shared/schemas/cloud-account';
import type { Outcome } from '@shared/types/outcome';
import bcrypt from 'bcrypt';
import { eq } from 'drizzle-orm';

import { isRefusal, messageOf, Refusal, textFor } from '../utils/errors';
import {
  CloudSignIn,
  findUser,
  findUserById,
  hasUsers,
  PASSWORD_COST,
  UNKNOWN_USER,
  type User,
  wrongCredentials,
} from './auth/cloud-sign-in';
import { type GuessGuard, guessGuard } from './auth/guess-guard';
import { savedSignIn } from './auth/saved-sign-in';
import { signToken, validateToken } from './auth/session-token';
import { unsentChanges } from './auth/unsent-changes';
import { cloudAccountService } from './cloud-account.service';
import { type CentralServer, centralServer } from './cloud/central-server';
import { loggerService } from './logger.service';
import { store } from './store.service';

/** If the password matches the one stored on this computer, a sign-in waits only this long for the cloud. */
const CLOUD_WAIT_MS = 4000;

interface LoginOptions {
  remember?: boolean;
  menu?: MenuChoice;
}

/**
 * `cloud` is absent if the cloud took longer than the wait. A request that failed sooner gives
 * 'offline' instead.
 */
type SignedIn = Session & { cloud?: CloudLink };

interface Surroundings {
  central?: CentralServer;
  guesses?: GuessGuard;
  cloudWaitMs?: number;
}

/**
 * Signs staff in with the accounts stored on this computer, so that it also works offline. Passwords changed on another
 * computer come from the central server.
 */
export class AuthService {
  readonly validateToken = validateToken;

  private readonly central: CentralServer;
  private readonly cloud: CloudSignIn;
  private readonly guesses: GuessGuard;
  private readonly cloudWaitMs: number;

  /**
   * `CloudSignIn` gets the same `central` as the service, so that a replaced server applies to
   * both.
   */
  constructor({ central = centralServer, guesses = guessGuard, cloudWaitMs = CLOUD_WAIT_MS }: Surroundings = {}) {
    this.central = central;
    this.cloud = new CloudSignIn(central);
    this.guesses = guesses;
    this.cloudWaitMs = cloudWaitMs;
  }

  /** Signs a user in. With `remember`, the credentials are saved for `silentLogin`. */
  async login(email: string, password: string, { remember = true, menu }: LoginOptions = {}): Promise<SignedIn> {
    loggerService.info('Auth', `Login attempt for: ${email}`);
    // A function rather than a started promise, so that no password is compared before the guard
    // calls it.
    const identify = () => this.identify(email, password, menu);
    const { user, cloud } = await this.guesses.attempt(identify, { waitsForServer: true });
    // Reached only after `identify` has succeeded, so a wrong password is never saved.
    // `user.email` is the stored address, which may differ in case from the typed one.
    if (remember) keepSignIn(user.email, password);
    db.update(users).set({ lastLoginAt: new Date().toISOString() }).where(eq(users.id, user.id)).run();
    // Without a cloud result, the key `cloud` is left out rather than set to undefined.
    return { ...(await openSession(user)), ...(cloud && { cloud }) };
  }

  /** Checks the password on this computer and in the cloud, where another computer may have changed it. */
  private async identify(
    email: string,
    password: string,
    menu?: MenuChoice,
  ): Promise<{ user: User; cloud?: CloudLink }> {
    const known = findUser(email.toLowerCase());
    // A deactivated user is turned away before any request, with the same text as an unknown one.
    if (known && !known.active) throw wrongCredentials(UNKNOWN_USER);
    const unsent = known && findUnsentChange(known);
    const isRightHere = known && (await bcrypt.compare(password, known.passwordHash));
    // The account here is newer than the one in the cloud, so the change is sent instead of
    // signing in normally, which would offer the cloud a password or e-mail it doesn't know yet.
    if (unsent && isRightHere) {
      const link = this.cloud.sendUnsentChange(known, password, unsent, menu);
      // Someone who has just chosen a menu gets the full result of that choice, however long it
      // takes. Otherwise the wait is limited.
      return { user: known, cloud: await (menu ? link : this.withinCloudWait(link)) };
    }
    if (unsent) {
      // The cloud still accepts the former password, and `signIn` would then store it here over
      // the new one. For example, after an unsent change from A to B, typing A is refused here.
      // Typing C goes on to the cloud, since another computer may have set it. With a new e-mail,
      // the cloud isn't asked at all.
      const hasNewEmail = Boolean(unsent.formerEmail);
      const isFormerPassword = password === unsent.formerPassword;
      if (hasNewEmail || isFormerPassword) throw wrongCredentials('Senha incorreta');
    }

    const answer = this.cloud.signIn(email, password, menu);
    // If the password matches here, a refusal that arrives within the wait still fails the
    // sign-in, while a later one is just logged. If it doesn't match, only the cloud can confirm
    // it, so the answer is awaited in full.
    const cloud = await (isRightHere ? this.withinCloudWait(answer) : answer).catch((error: unknown) => {
      throw unsent && isRefusal(error) ? wrongCredentials('Senha incorreta') : error;
    });
    // Read again, because `signIn` may have created this user or replaced the hash since `known`
    // was loaded.
    const user = findUser(email.toLowerCase());
    if (!user?.active) throw wrongCredentials(UNKNOWN_USER);
    // This comparison decides in both cases: a password accepted by the cloud now matches the
    // updated hash, and one that matched before must still match after the wait.
    if (await bcrypt.compare(password, user.passwordHash)) return { user, cloud };
    throw wrongCredentials(
      'Senha incorreta. A nuvem não respondeu: use a última senha com que você entrou neste computador.',
    );
  }

  /**
   * Resolves with the work's result, or with undefined if it takes longer than `cloudWaitMs`. The work then goes on in
   * the background.
   */
  private async withinCloudWait<Result>(work: Promise<Result>): Promise<Result | undefined> {
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<undefined>((resolve) => {
      timer = setTimeout(() => {
        resolve(undefined);
        // The race is already settled by now, so a later failure would otherwise leave no trace.
        work.catch((error: unknown) => loggerService.warn('Auth', `A nuvem recusou mais tarde: ${messageOf(error)}`));
      }, this.cloudWaitMs);
    });
    try {
      return await Promise.race([work, late]);
    } finally {
      // Otherwise the timer would still fire after a quick answer, and log a refusal that the
      // caller has already received as a late one.
      clearTimeout(timer);
    }
  }

  /** Signs in with the saved credentials. The window on this computer calls this when it has no valid session. */
  async silentLogin(): Promise<Outcome<SignedIn>> {
    loggerService.info('Auth', 'Iniciando tentativa de login silencioso...');
    const saved = savedSignIn.read();
    if (!saved) {
      loggerService.warn('Auth', 'silentLogin - Nenhuma credencial salva no banco de dados local.');
      return { success: false, error: 'Sem credenciais salvas' };
    }
    loggerService.info('Auth', `silentLogin - Executando login automático para: ${saved.email}`);
    try {
      // No menu choice is passed, so if the cloud has a menu to choose, the result says so and the
      // window can ask.
      return { success: true, ...(await this.login(saved.email, saved.password)) };
    } catch (error) {
      loggerService.error('Auth', 'Falha no login silencioso', error);
      // Other failures keep the saved credentials, so that a later attempt can still succeed with
      // them.
      if (isRefusal(error, 'wrong_credentials')) {
        store.delete('token');
        store.delete('user');
        savedSignIn.forget();
        loggerService.info('Auth', 'Login salvo removido: as credenciais não valem mais.');
      }
      return { success: false, error: textFor(error) };
    }
  }

  isFirstRun(): boolean {
    return !hasUsers();
  }

  /**
   * Registers this computer's administrator with a cloud account. `isRegister` creates that account; otherwise, the
   * administrator signs in to an existing one.
   */
  async registerAdmin({ name, email, password, pin, isRegister }: AdminRegistration): Promise<CloudLink> {
    if (!email || !password) throw new Refusal('Preencha e-mail e senha');
    // Tests the PIN as text: '0042' passes, while '' and '12a' are refused.
    if (!/^\d+$/.test(pin)) throw new Refusal('O PIN deve conter apenas números');
    const address = email.toLowerCase();
    if (isRegister && findUser(address)) throw new Refusal('Usuário já existe localmente');

    loggerService.info('Auth', `Registrando ou verificando administrador via Main Process: ${address}`);
    const answer = await this.central.signIn({ email: address, password, isRegister: Boolean(isRegister) });
    // A refusal, or an unanswered request that still carries an `answer`, stops the registration
    // before anything is stored. The remaining failures let it go on offline.
    if (answer.kind === 'refused' || (answer.kind === 'unanswered' && answer.answer !== undefined)) {
      const error = answer.error ?? `Erro do servidor (${answer.status})`;
      loggerService.warn('Auth', `Registro recusado pelo servidor: ${error}`);
      throw new Refusal(error);
    }
    const reply = answer.kind === 'accepted' ? answer.reply : undefined;
    if (reply) loggerService.info('Auth', 'Registro/Verificação de administrador efetuado com sucesso no servidor');
    else loggerService.warn('Auth', `Registro segue offline: ${'error' in answer ? answer.error : 'sem motivo'}`);

    const passwordHash = await bcrypt.hash(password, PASSWORD_COST);
    const pinHash = await bcrypt.hash(pin, PASSWORD_COST);
    // User, PIN, saved sign-in and unsent mark are stored together or not at all. The user comes
    // first, because the later steps need its name and id.
    const admin = transaction(() => {
      const saved = saveAdministrator(address, name || reply?.name, passwordHash);
      saveAdministratorPin(saved.name, pinHash);
      savedSignIn.update(address, { password });
      // Marked as unsent even if the server has accepted. `link` removes the mark once the account
      // is connected, so a failed link is tried again at the next sign-in.
      unsentChanges.add(saved.id, { isRegistration: true });
      if (!reply) cloudAccountService.saveStoreData({ ...cloudAccountService.getStoreData(), email: address });
      return saved;
    });
    return reply ? this.cloud.link(admin, password, { ...reply, email: address }, 'cloud') : 'offline';
  }

  /**
   * Doesn't contact the cloud. The old password is recorded because `sendChange` must sign in with
   * it before it can set the new one.
   */
  async changePassword(userId: number, oldPassword: string, newPassword: string): Promise<void> {
    const user = findUserById(userId);
    if (!user) throw new Refusal('Usuário não encontrado');
    await this.requirePassword(user, oldPassword, 'Senha antiga incorreta');
    const passwordHash = await bcrypt.hash(newPassword, PASSWORD_COST);
    transaction(() => {
      db.update(users).set({ passwordHash }).where(eq(users.id, userId)).run();
      unsentChanges.add(userId, { formerPassword: oldPassword });
      savedSignIn.update(user.email, { password: newPassword });
    });
  }

  /**
   * Changes a user's name, e-mail or password. If the cloud can't be reached, it gets the change at the next sign-in.
   */
  async updateProfile({ userId, name, email, oldPassword, newPassword }: ProfileChange): Promise<Session> {
    // An empty or missing e-mail becomes undefined, which means that the address stays.
    const address = email?.toLowerCase() || undefined;
    const user = findUserById(userId);
    if (!user) throw new Refusal('Usuário local não encontrado');
    const isNewAddress = address !== undefined && address !== user.email;
    if (isNewAddress && findUser(address)) throw new Refusal('E-mail já está em uso localmente');
    let passwordHash: string | undefined;
    if (newPassword) {
      if (!oldPassword) throw new Refusal('Senha atual é obrigatória para alteração');
      await this.requirePassword(user, oldPassword, 'Senha atual incorreta');
      passwordHash = await bcrypt.hash(newPassword, PASSWORD_COST);
    }

    // Asked before anything is saved here, so that a change the cloud refuses leaves the local
    // account as it was.
    const isInCloud = await this.updateCloudProfile(userId, { name, email: address, oldPassword, newPassword });
    const changed = { name: name || user.name, email: address ?? user.email };
    transaction(() => {
      // Drizzle skips undefined values in `set`, so the stored hash stays if there's no new
      // password.
      db.update(users)
        .set({ ...changed, passwordHash })
        .where(eq(users.id, userId))
        .run();
      savedSignIn.update(user.email, { email: address, password: newPassword });
      // Only the former values that have changed are recorded. `sendChange` uses the current
      // e-mail or password for a missing one.
      if (!isInCloud && (isNewAddress || newPassword)) {
        unsentChanges.add(userId, {
          formerEmail: isNewAddress ? user.email : undefined,
          formerPassword: newPassword ? oldPassword : undefined,
        });
      }
    });
    // The caller needs a new token, because a new hash ends the user's existing sessions.
    return openSession({ ...user, ...changed });
  }

  /**
   * Goes through the same guard as sign-ins, so that guesses at the old password count there too.
   */
  private requirePassword({ passwordHash }: User, password: string, refusal: string): Promise<void> {
    return this.guesses.attempt(async () => {
      if (!(await bcrypt.compare(password, passwordHash))) throw new Refusal(refusal);
    });
  }

  /**
   * Returns true if the cloud has taken the change, and false if the change must be sent later. Throws if the cloud
   * refuses it.
   */
  private async updateCloudProfile(userId: number, change: Omit<ProfileChange, 'userId'>): Promise<boolean> {
    const token = cloudAccountService.getAiToken();
    // No cloud account is linked yet, or an earlier change is still unsent. The next sign-in sends all changes.
    if (!token || unsentChanges.of(userId)) return false;

    loggerService.info('Auth', `Atualizando perfil na nuvem para userId ${userId}...`);
    const answer = await this.central.updateProfile(token, change);
    if (answer.kind === 'accepted') {
      const { name, email } = answer.reply.user ?? {};
      // Fields missing from the reply keep their recorded values.
      const record = cloudAccountService.getStoreData();
      cloudAccountService.saveStoreData({ ...record, name: name ?? record?.name, email: email ?? record?.email });
      return true;
    }
    const error = answer.error ?? 'A alteração não foi aceita na nuvem';
    loggerService.warn('Auth', `Falha ao atualizar na nuvem (operando modo local/offline): ${error}`);
    // Status 400 or 401 rejects the change itself. After any other failure, the change is kept on
    // this computer and false is returned.
    if (answer.kind === 'refused' && (answer.status === 400 || answer.status === 401)) throw new Refusal(error);
    return false;
  }
}

async function openSession({ id, name, email, role }: User): Promise<Session> {
  return { token: await signToken({ id, email, role }), user: { id, name, email, role } };
}

/**
 * Without a cloud token, a user with no recorded change counts as an unsent registration, so the
 * next sign-in with the right password tries to create the cloud account. A recorded change takes
 * precedence.
 */
function findUnsentChange({ id }: User): UnsentChange | undefined {
  const hasCloudAccount = cloudAccountService.getAiToken() !== undefined;
  return unsentChanges.of(id) ?? (hasCloudAccount ? undefined : { isRegistration: true });
}

/**
 * A failure to save is only logged, because the user has already been identified and should still
 * get in.
 */
function keepSignIn(email: string, password: string): void {
  try {
    savedSignIn.keep(email, password);
    loggerService.info('Auth', `Credenciais de login salvas para autologin: ${email}`);
  } catch (error) {
    loggerService.warn('Auth', `Erro ao salvar credenciais para autologin no SQLite: ${messageOf(error)}`);
  }
}

/**
 * Registering an address that is already stored updates its row and keeps its id. An empty given
 * name falls back to the stored one, then to 'Administrador'.
 */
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

/**
 * Saves the administrator's name and PIN in the table `waiters`, because the cash register checks PINs there. They
 * replace those of the first member with the role `admin`.
 */
function saveAdministratorPin(name: string, pin: string): void {
  // `pin` is already a bcrypt hash here, made by `registerAdmin`.
  const member = db.select({ id: waiters.id }).from(waiters).where(eq(waiters.role, 'admin')).limit(1).get();
  if (member) db.update(waiters).set({ name, pin, active: true }).where(eq(waiters.id, member.id)).run();
  else db.insert(waiters).values({ name, pin, role: 'admin' }).run();
}

export const authService = new AuthService();
