import { db } from '@main/db';
import { deleteSettings, readRawSetting, readSetting, writeSetting } from '@main/db/settings';
import { categories, users, waiters } from '@shared/db/schema';
import { type CentralAccount, startCentralServer } from '@tests/peers/central-server';
import { freshDatabase } from '@tests/support/database';
import bcrypt from 'bcrypt';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { AuthService } from './auth.service';
import { GuessGuard } from './auth/guess-guard';
import { signToken } from './auth/session-token';
import { cloudAccountService } from './cloud-account.service';
import { CentralServer } from './cloud/central-server';
import { loggerService } from './logger.service';
import { restaurantService } from './restaurant.service';
import { store } from './store.service';
import { changesFor } from './sync/queued-changes';

const SIGN_IN = '/auth/register-or-verify';
const PROFILE = '/api/profile/update';
const BENTA = { name: 'Benta', email: 'benta@exemplo.com', password: 'segredo', pin: '123456' };

/**
 * Both are replaced before each test. Some tests also replace `auth` midway to get other timeouts;
 * the database and the server's accounts stay as they are then.
 */
let cloud: Awaited<ReturnType<typeof startCentralServer>>;
let auth: AuthService;

beforeEach(async () => {
  await freshDatabase();
  cloud = await startCentralServer();
  auth = connect();
});
afterEach(() => cloud.close());

/**
 * Connects to the central server's stand-in. A small `patience` shortens all timeouts. It is only for tests in which
 * the server never answers: in others, a busy computer could exceed such a short timeout.
 */
const connect = (patience = 1, cloudWaitMs?: number) =>
  new AuthService({
    central: new CentralServer({ baseUrl: cloud.url, patience }),
    guesses: new GuessGuard(),
    cloudWaitMs,
  });
/**
 * Registers Benta unless `given` overrides a field. With `isRegister: false` the setup uses a
 * cloud account that exists already.
 */
const register = (given: object = {}) => auth.registerAdmin({ ...BENTA, isRegister: true, ...given });
/**
 * The password comes first here, but second in `auth.login`.
 */
const signIn = (password = BENTA.password, email = BENTA.email) => auth.login(email, password);
/**
 * Returns the server's own object, so assigning to its fields changes the account in the cloud.
 * The cast hides that there may be no account yet, so call this only once one exists.
 */
const cloudAccount = () => cloud.accounts[0] as CentralAccount;
/**
 * Reads the first row again at each call, so a value kept from before a change serves as a
 * snapshot.
 */
const benta = () => db.select().from(users).get()!;
/**
 * The `*` covers every path of the server, whereas `SIGN_IN` and `PROFILE` limit a behaviour to
 * one request.
 */
const goOffline = () => cloud.behave('*', 'fail');
const comeBack = () => cloud.behave('*', 'ok');

test('registering the first administrator also adds them to the team and connects the cloud account', async () => {
  expect(auth.isFirstRun()).toBe(true);
  // The capitals show that the address is stored in lower case.
  await register({ email: 'Benta@Exemplo.com' });
  expect(auth.isFirstRun()).toBe(false);
  expect(benta()).toMatchObject({ name: 'Benta', email: 'benta@exemplo.com', role: 'admin', active: true });
  expect(cloudAccountService.getStoreData()).toMatchObject({ token: cloudAccount().token, slug: cloudAccount().slug });

  await expect(register()).rejects.toThrow('Usuário já existe localmente');
  // Repeating the setup for the same address is allowed. It replaces the PIN, takes the empty name
  // from the cloud account, and adds neither a second user nor a second team member.
  await register({ isRegister: false, name: '', pin: '654321' });
  const [member, ...others] = db.select().from(waiters).all();
  expect(others).toEqual([]);
  expect(member).toMatchObject({ name: cloudAccount().name, role: 'admin' });
  expect(await bcrypt.compare('654321', member!.pin)).toBe(true);
  expect(db.select().from(users).all()).toHaveLength(1);
});

test.each([
  ['E-mail já cadastrado', 'ok'],
  ['Manutenção', { status: 500, body: { error: 'Manutenção' } }],
  ['Erro do servidor (503)', { status: 503, body: {} }],
] as const)('a registration that the server refuses with "%s" stores nothing', async (error, behaviour) => {
  // This creates the cloud account, and the fresh database then makes the computer forget it. In
  // the case "ok" the server therefore refuses the second registration by itself, because the
  // address is taken. The other two cases set the refusal directly, and the last has no error
  // text, so the message is built from the status.
  await register();
  await freshDatabase();
  cloud.behave(SIGN_IN, behaviour);
  await expect(register()).rejects.toThrow(error);
  // The computer must still count as not set up, or the owner couldn't try again.
  expect([auth.isFirstRun(), db.select().from(waiters).all(), cloudAccountService.getStoreData()]).toEqual([
    true,
    [],
    undefined,
  ]);
});

test('a user can sign in with their e-mail address in capital letters', async () => {
  await register();
  const { user, token } = await signIn('segredo', 'BENTA@exemplo.com');
  expect(user).toEqual({ id: 1, name: 'Benta', email: 'benta@exemplo.com', role: 'admin' });
  // The cloud gets the address as it was typed, while the computer saves and returns it in lower
  // case.
  expect(cloud.requests.at(-1)?.body).toEqual({ email: 'BENTA@exemplo.com', password: 'segredo' });
  expect(await auth.validateToken(token)).toEqual({ valid: true, user });
  expect(readRawSetting('saved_email')).toBe('benta@exemplo.com');
  expect(benta().lastLoginAt).toMatch(/Z$/);
});

test.each(['fail', 'hang', 'rubbish'] as const)(
  'if the cloud doesn’t respond properly, the last user is still signed in automatically, and a wrong password is refused: %s',
  async (trouble) => {
    await register();
    await signIn();
    cloud.behave('*', trouble);
    // Only a server that never answers needs the short timeouts.
    if (trouble === 'hang') auth = connect(0.01);
    // Without a usable answer, the password stored on this computer decides.
    await expect(signIn('errada')).rejects.toThrow('Senha incorreta');
    // The refused attempt must not replace or delete the credentials saved by the successful
    // sign-in.
    expect(await auth.silentLogin()).toMatchObject({ success: true, user: { email: BENTA.email } });
  },
);

test('changing one user’s password doesn’t sign out another user who is signed in on this computer', async () => {
  await register();
  await signIn();
  // The copy includes Benta's password hash, so her password is also the valid old password of
  // user 2.
  db.insert(users)
    .values({ ...benta(), id: 2, email: 'ana@exemplo.com' })
    .run();
  await auth.changePassword(2, BENTA.password, 'outra');
  expect(await auth.silentLogin()).toMatchObject({ success: true, user: { email: BENTA.email } });
});

test('after a password change in the cloud, this computer signs the user out until they enter the new password', async () => {
  await register();
  const { token } = await signIn();
  // Gives the store a session, so that the test can see the refused automatic sign-in remove it.
  store.set('token', 'sessão');
  cloudAccount().password = 'nova';
  expect(await auth.silentLogin()).toEqual({ success: false, error: 'Senha incorreta no servidor' });
  expect(store.get('token')).toBeUndefined();
  // The saved credentials are gone too, so the second attempt fails for lack of them and not
  // because of the password.
  expect(await auth.silentLogin()).toEqual({ success: false, error: 'Sem credenciais salvas' });
  await signIn('nova');
  expect(await auth.validateToken(token)).toEqual({ valid: false });
  // Signing in offline shows that the new password was stored on this computer as well.
  goOffline();
  await signIn('nova');
});

test('a user can sign in to ZarnFood with the right password even while the cloud refuses sign-ins after too many attempts', async () => {
  await register();
  // Status 429 says nothing about the password, so the local check decides. The 403 in the next
  // test does stop the sign-in, although the password is right.
  cloud.behave(SIGN_IN, { status: 429, body: { error: 'Muitas tentativas' } });
  expect((await signIn()).user.email).toBe(BENTA.email);
});

test('a refused sign-in shows a general error message if the cloud gives no reason', async () => {
  await register();
  cloud.behave(SIGN_IN, { status: 403, body: {} });
  await expect(signIn()).rejects.toThrow('não aceitou');
});

test("someone with another restaurant's cloud account can't sign in", async () => {
  await register();
  const record = cloudAccountService.getStoreData();
  // The copy keeps Benta's password, so the server would accept this sign-in. The refusal has to
  // come from this computer, where the account's `userId` and token match nobody.
  cloud.accounts.push({ ...cloudAccount(), userId: 'outra', email: 'intruso@exemplo.com', token: 'outro' });
  await expect(signIn('segredo', 'intruso@exemplo.com')).rejects.toThrow('Usuário não encontrado ou inativo');
  expect(db.select().from(users).all()).toHaveLength(1);
  // The restaurant's own cloud record must survive the stranger's attempt.
  expect(cloudAccountService.getStoreData()).toEqual(record);
});

test('the owner can sign in with a new e-mail address after it was changed in the restaurant’s cloud account', async () => {
  await register();
  // Only the address changes. The account's `userId`, token and slug are still those from the
  // registration, unlike in the test above.
  cloudAccount().email = 'benta@casa.com';
  expect((await signIn('segredo', 'benta@casa.com')).user).toMatchObject({ email: 'benta@casa.com', role: 'admin' });
});

test("an inactive user can't sign in, even if the cloud accepts the password", async () => {
  await register();
  const { token } = await signIn();
  db.update(users).set({ active: false }).run();
  await expect(signIn()).rejects.toThrow('Usuário não encontrado ou inativo');
  // Deactivating a user also ends the sessions that are open already.
  expect(await auth.validateToken(token)).toEqual({ valid: false });
});

test('an administrator who registered offline is registered in the cloud at the next sign-in online', async () => {
  goOffline();
  await register();
  // A record with an address but no token means that the cloud account is still to be created.
  expect(cloudAccountService.getStoreData()).toEqual({ email: BENTA.email });
  comeBack();
  await expect(signIn('errada')).rejects.toThrow('Senha incorreta');
  expect(cloud.accounts).toEqual([]); // a mistyped password mustn't create the account
  await signIn();
  expect(cloudAccount().email).toBe(BENTA.email);
  expect(cloudAccountService.getAiToken()).toBe(cloudAccount().token);
});

test('if the cloud’s response to a registration is lost, the next sign-in doesn’t create a second cloud account', async () => {
  cloud.behave(SIGN_IN, 'hang');
  // The registration succeeds locally although no answer comes. Only this service has short
  // timeouts; the sign-in below uses the normal `auth` with the same database.
  await connect(0.01).registerAdmin({ ...BENTA, isRegister: true });
  cloud.behave(SIGN_IN, 'ok');
  await signIn();
  expect(cloud.accounts).toHaveLength(1);
  expect(cloudAccountService.getAiToken()).toBe(cloudAccount().token);
});

test('an administrator who registered offline can sign in even if the cloud refuses the account', async () => {
  goOffline();
  await register();
  // The cloud's 401 doesn't count here, because the cloud has never confirmed this password. After
  // a confirmed registration, the same answer would sign the user out.
  cloud.behave(SIGN_IN, { status: 401, body: { error: 'Senha incorreta' } });
  expect((await signIn()).user.email).toBe(BENTA.email);
});

test('if the owner repeats the setup without internet, the computer keeps the token of its cloud account', async () => {
  await register();
  goOffline();
  // The setup can't fetch a token offline, so it must keep the stored one and not overwrite the
  // record with the address alone.
  await register({ isRegister: false });
  expect(cloudAccountService.getStoreData()).toMatchObject({ token: cloudAccount().token, email: BENTA.email });
});

test('a password and an e-mail that are changed offline are valid at once, and are sent to the cloud at the next sign-in', async () => {
  await register();
  await signIn();
  goOffline();
  // The three changes build on each other: "primeira" is already the valid old password two lines
  // below, though the cloud still knows only "segredo".
  await auth.updateProfile({ userId: 1, oldPassword: 'segredo', newPassword: 'primeira' });
  await auth.updateProfile({ userId: 1, name: 'Dona Benta', email: 'Benta@casa.com' });
  await auth.changePassword(1, 'primeira', 'segunda');
  expect(await auth.silentLogin()).toMatchObject({ success: true, user: { email: 'benta@casa.com' } });

  comeBack();
  await expect(signIn()).rejects.toThrow('Usuário não encontrado ou inativo'); // with the former e-mail
  // This automatic sign-in is what delivers the waiting changes. The cloud gets the final state,
  // with the password "segunda".
  expect(await auth.silentLogin()).toMatchObject({ success: true });
  expect(cloudAccount()).toMatchObject({ name: 'Dona Benta', email: 'benta@casa.com', password: 'segunda' });
  expect(cloudAccountService.getStoreData()).toMatchObject({ email: 'benta@casa.com' });

  // The cloud knows the changes now, so it checks passwords again.
  await expect(signIn('segredo', 'benta@casa.com')).rejects.toThrow('Senha incorreta no servidor');
});

test("if a password is changed offline and then reset in the cloud, only the cloud's password is accepted", async () => {
  await register();
  goOffline();
  await auth.changePassword(1, 'segredo', 'nova');
  comeBack();
  // The cloud would still accept "segredo", since it hasn't heard of the change, but the computer
  // already refuses it.
  await expect(signIn('segredo')).rejects.toThrow('Senha incorreta');
  // Now the cloud's password is neither the old nor the new one, as after a reset there.
  cloudAccount().password = 'recuperada';
  await signIn('recuperada');
  // Accepting "recuperada" has cancelled the waiting change, so "nova" is valid nowhere. The last
  // sign-in shows that this failed attempt didn't bring it back.
  await expect(signIn('nova')).rejects.toThrow('Senha incorreta');
  await signIn('recuperada');
});

test('if the cloud stores a new password but its response is lost, the next sign-in doesn’t send the password change again', async () => {
  await register();
  cloud.behave(PROFILE, 'hang');
  await connect(0.01).updateProfile({ userId: 1, oldPassword: 'segredo', newPassword: 'nova' });
  cloud.behave(PROFILE, 'ok');
  await signIn('nova');
  await signIn('nova');
  // The one request is the one that timed out. The cloud accepts "nova" at the next sign-in, which
  // shows that the change has arrived.
  expect(cloud.requests.filter(({ path }) => path === PROFILE)).toHaveLength(1);
});

test("a profile change that the cloud refuses isn't stored on this computer either", async () => {
  await register();
  // A refusal differs from a lost connection: offline, the change is stored and sent later, but
  // here nothing may be stored.
  cloud.behave(PROFILE, { status: 400, body: { error: 'E-mail já está em uso' } });
  const before = benta();
  await expect(auth.updateProfile({ userId: 1, email: 'outra@exemplo.com' })).rejects.toThrow('já está em uso');
  expect(benta()).toEqual(before);
});

test.each([
  [{ userId: 9 }, 'Usuário local não encontrado'],
  [{ userId: 1, email: 'Nastacia@exemplo.com' }, 'E-mail já está em uso localmente'],
  [{ userId: 1, newPassword: 'nova' }, 'Senha atual é obrigatória para alteração'],
  [{ userId: 1, newPassword: 'nova', oldPassword: 'errada' }, 'Senha atual incorreta'],
])(
  'an invalid change of the user’s profile is refused and not sent to the cloud: %j gives the error "%s"',
  async (change, error) => {
    await register();
    // The second user holds the address that one of the cases asks for. That case writes it with a
    // capital, so the comparison must ignore case.
    await register({ email: 'nastacia@exemplo.com' });
    await expect(auth.updateProfile(change)).rejects.toThrow(error);
    expect(cloud.requests.filter(({ path }) => path === PROFILE)).toEqual([]);
  },
);

test('a session token is refused if it is forged or expired, or doesn’t match an active user', async () => {
  await register();
  const user = { id: 1, email: BENTA.email, role: 'admin' } as const;
  // A team member's token has no e-mail address and is checked against `waiters`, not `users`. The
  // result then has an empty address.
  const member = await signToken({ id: 1, name: 'Benta', role: 'admin' }, '24h');
  expect(await auth.validateToken(member)).toEqual({ valid: true, user: { ...user, name: 'Benta', email: '' } });
  db.update(waiters).set({ active: false }).run();

  // In order: a member who is now inactive, a token that expired a minute ago, an address that
  // doesn't belong to user 1, a malformed token and an empty one.
  const refused = [member, await signToken(user, '-1m'), await signToken({ ...user, email: 'a@b.c' }), 'x.y.z', ''];
  for (const token of refused) expect(await auth.validateToken(token)).toEqual({ valid: false });
});

const PASTA = { digitalMenuConfig: {}, digitalMenuCategories: [{ name: 'Massas' }] as object[] };
/**
 * Adds the account straight to the server, as if it had been opened on another computer. It has
 * Benta's address and password, so her usual sign-in finds it.
 */
const openCloudAccount = (menu: CentralAccount['menu'] = PASTA) =>
  cloud.accounts.push({ ...BENTA, userId: 'conta', token: 'token', slug: 'cantina', menu });
const menuNames = () =>
  db
    .select()
    .from(categories)
    .all()
    .map(({ name }) => name);

test('a cloud account is connected only if the menu that is stored in it can be read', async () => {
  // The category is fine, but its product has a price and no name, which makes the whole menu
  // unreadable.
  openCloudAccount({ ...PASTA, digitalMenuCategories: [{ name: 'Massas', products: [{ price: 30 }] }] });
  expect(await register({ isRegister: false })).toBe('unreadable-menu');
  expect(await signIn()).toMatchObject({ cloud: 'unreadable-menu' });
  // Nothing is stored about the account, so the next sign-in tries the connection again.
  expect(cloudAccountService.getStoreData()).toBeUndefined();

  cloudAccount().menu = PASTA;
  expect(await signIn()).toMatchObject({ cloud: 'connected' });
  expect(menuNames()).toEqual(['Massas']);
  await freshDatabase();
  await signIn(); // on a new computer, signing in is enough to restore the menu
  expect(menuNames()).toEqual(['Massas']);
  // The menu belongs in the tables and must not be stored a second time in the account's record.
  expect(JSON.stringify(cloudAccountService.getStoreData())).not.toContain('Massas');
});

test.each([
  ['cloud', ['Massas']],
  ['local', ['Sopas']],
] as const)(
  'if the cloud and this computer have different menus, the owner keeps the menu chosen at sign-in: %s',
  async (menu, names) => {
    openCloudAccount();
    // Being offline hides the cloud's menu during the setup, so the computer can get a different
    // one of its own.
    goOffline();
    await register({ isRegister: false });
    db.insert(categories).values({ name: 'Sopas' }).run();
    comeBack();
    expect(await signIn()).toMatchObject({ cloud: 'two-menus' });
    // Until the owner chooses, the account stays unconnected and the local menu untouched.
    expect([cloudAccountService.getAiToken(), menuNames()]).toEqual([undefined, ['Sopas']]);
    expect(await auth.login(BENTA.email, BENTA.password, { menu })).toMatchObject({ cloud: 'connected' });
    expect([cloudAccountService.getAiToken(), menuNames()]).toEqual(['token', names]);
    // The choice holds: a later sign-in without `menu` doesn't ask again.
    expect(await signIn()).toMatchObject({ cloud: 'connected' });
  },
);

test('if the owner keeps the computer’s menu instead of the cloud’s, missing restaurant details are still copied from the cloud', async () => {
  const fees = { mode: 'distance', ranges: [{ maxKm: 3, fee: 7 }] };
  const config = {
    restaurantName: 'Cantina antiga',
    whatsappNumber: '11999990000',
    restaurantStreet: 'Rua A',
    restaurantCity: 'São Paulo',
    logoUrl: 'media://images/logos/antigo.png',
    logoBase64: Buffer.from('logo').toString('base64'),
    paymentMethodsJson: '["pix"]',
    deliveryFeesJson: JSON.stringify(fees),
    couponsJson: '[{"code":"MASSA10"}]',
    notificationsJson: '[{"title":"Hoje tem nhoque"}]',
  };
  openCloudAccount({ ...PASTA, digitalMenuConfig: config });
  goOffline();
  await register({ isRegister: false });
  db.insert(categories).values({ name: 'Sopas' }).run();
  // Only the name and the coupons are set on this computer. They must win over the cloud's, and
  // the other details have to be filled in from `config`.
  restaurantService.update({ name: 'Cantina da Benta' });
  writeSetting('digital_menu_coupons', [{ code: 'SOPA5' }]);
  comeBack();
  await auth.login(BENTA.email, BENTA.password, { menu: 'local' });
  expect(restaurantService.get()).toMatchObject({
    name: 'Cantina da Benta',
    phone: '11999990000',
    addressStreet: 'Rua A',
    addressCity: 'São Paulo',
    logoPath: expect.stringContaining('media://images/logos/'),
    acceptedPayments: '["pix"]',
  });
  expect(readSetting('digital_menu_delivery_config')).toEqual(fees);
  expect(readSetting('digital_menu_coupons')).toEqual([{ code: 'SOPA5' }]);
  expect(readSetting('digital_menu_notifications')).toEqual([{ title: 'Hoje tem nhoque' }]);
  // One change for everything is queued, so the menu that the owner kept goes to the cloud.
  expect(changesFor('digital_menu')).toMatchObject([{ entityType: 'all' }]);
});

test("if this computer no longer knows its cloud account, the owner must choose at sign-in between this computer's menu and the cloud's", async () => {
  await register();
  cloudAccount().menu = PASTA;
  db.insert(categories).values({ name: 'Sopas' }).run();
  // Removes the record of the cloud account but leaves the user and the menu, so two menus meet
  // with no sign of which is newer.
  deleteSettings(['license_data']);
  expect(await signIn()).toMatchObject({ cloud: 'two-menus' });
  expect(cloudAccountService.getStoreData()).toBeUndefined();
});

test('an owner who mistyped the cloud password while setting up offline can sign in with the correct password after reconnecting', async () => {
  openCloudAccount();
  goOffline();
  // The computer stores the mistyped password, because offline nothing can contradict it. Later
  // "outra" fits neither side, while "segredo" fits the cloud and is accepted.
  await register({ isRegister: false, password: 'segrrdo' });
  comeBack();
  await expect(signIn('outra')).rejects.toThrow('Senha incorreta');
  expect(await signIn('segredo')).toMatchObject({ cloud: 'connected' });
});

test('if the cloud is slow, a user whose password is known on this computer is signed in at once', async () => {
  await register();
  // The changed slug is a marker: it can reach this computer only through the cloud's late answer.
  cloudAccount().slug = 'cantina-nova';
  cloud.behave(SIGN_IN, { slow: 300 });
  // Waits 20 ms for an answer that takes 300 ms, so the sign-in finishes first. The normal
  // patience keeps the request itself alive.
  auth = connect(1, 20);
  // The result has no `cloud` field, because the state of the connection isn't known yet.
  expect(await signIn()).not.toHaveProperty('cloud');
  // The cloud's response is still used when it arrives.
  await vi.waitFor(() => expect(cloudAccountService.getStoreData()?.slug).toBe('cantina-nova'));
});

test('if a slow cloud refuses a password after this computer has already accepted it, the user stays signed in', async () => {
  await register();
  cloudAccount().password = 'nova';
  cloud.behave(SIGN_IN, { slow: 300 });
  auth = connect(1, 20);
  const warn = vi.spyOn(loggerService, 'warn');
  const { token } = await signIn();
  // The token may be checked only after the late refusal has arrived. Without this wait, the test
  // would pass before anything could sign the user out.
  await vi.waitFor(() => expect(warn).toHaveBeenCalledWith('Auth', expect.stringContaining('recusou mais tarde')));
  expect(await auth.validateToken(token)).toMatchObject({ valid: true });
});

test("if this computer doesn't know the password yet, signing in waits for the cloud's answer", async () => {
  await register();
  cloudAccount().password = 'nova';
  cloud.behave(SIGN_IN, { slow: 300 });
  auth = connect(1, 20);
  // The local check fails for "nova", so the 20 ms limit doesn't apply and the result includes the
  // cloud's answer.
  expect(await signIn('nova')).toMatchObject({ cloud: 'connected' });
});

test('if a user changes the password during a slow cloud sign-in, the next sign-in sends the new password to the cloud', async () => {
  goOffline();
  await register();
  cloud.behave('*', { slow: 300 });
  auth = connect(1, 20);
  // Returns after about 20 ms, while the request that registers the account with "segredo" is
  // still under way. The password changes before its answer arrives.
  await signIn();
  await auth.changePassword(1, 'segredo', 'nova');
  // The token shows that the late answer was processed. That answer confirms only "segredo" and
  // must not mark "nova" as known to the cloud.
  await vi.waitFor(() => expect(cloudAccountService.getAiToken()).toBeTruthy());
  comeBack();
  auth = connect();
  await signIn('nova');
  expect(cloudAccount().password).toBe('nova');
});

test('changing a password or PIN ends all sessions that were opened with the old one', async () => {
  await register();
  const [{ token: elsewhere }, { token: here }] = [await signIn(), await signIn()];
  const member = await signToken({ id: 1, name: 'Benta', role: 'admin' }, '24h');
  const valid = async (token: string) => (await auth.validateToken(token)).valid;
  expect(await Promise.all([elsewhere, here, member].map(valid))).toEqual([true, true, true]);

  const changed = await auth.updateProfile({ userId: 1, oldPassword: 'segredo', newPassword: 'nova' });
  // The value needn't be a real hash. It is enough that it differs from the one that was stored
  // when the member's token was signed.
  db.update(waiters).set({ pin: 'outro' }).run();
  expect(await Promise.all([elsewhere, here, member].map(valid))).toEqual([false, false, false]);
  // The change ends the session of the user who made it too, so `updateProfile` returns a new
  // token to go on with.
  expect(await valid(changed.token)).toBe(true);
});

test("passwords, PINs and tokens aren't logged", async () => {
  const logged: unknown[] = [];
  // The messages are collected instead of written, with all their arguments, so secrets inside
  // objects are found as well.
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(loggerService, level).mockImplementation((...entry: unknown[]) => void logged.push(entry));
  }
  await register();
  const { token } = await signIn();
  await auth.validateToken(token);
  // One extra character spoils the signature, so the path for refused tokens runs too.
  await auth.validateToken(`${token}x`);
  // This answer has status 200 but reports a failure, and it contains the token. Logging the
  // unexpected body as a whole would reveal it.
  cloud.behave('*', { status: 200, body: { success: false, token: cloudAccount().token } });
  await auth.silentLogin();
  await auth.updateProfile({ userId: 1, oldPassword: 'segredo', newPassword: 'novíssima' });
  vi.restoreAllMocks();

  const text = JSON.stringify(logged);
  // Without this check, the test would also pass if nothing had been logged at all.
  expect(logged.length).toBeGreaterThan(10);
  for (const secret of ['segredo', 'novíssima', BENTA.pin, token, cloudAccount().token]) {
    expect(text).not.toContain(secret);
  }
});
