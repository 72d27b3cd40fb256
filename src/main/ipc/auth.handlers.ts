/*
 * Passes sign-in, session and profile requests to the authentication service, which does the
 * checking. Whatever uses or changes the owner's credentials is limited to this computer's
 * windows, while staff devices may ask about the first run and their session.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { authService } from '../services/auth.service';
import { done } from './attempt';
import { handle } from './register';

export function registerAuthHandlers(): void {
  handle(IpcChannel.AUTH_CHECK_ONBOARD, () => authService.isFirstRun(), 'staff');

  // The credentials are remembered only for a window of this computer. Missing ones become empty
  // texts, which the service refuses as usual.
  handle(
    IpcChannel.AUTH_LOGIN,
    ({ window: callingWindow }, credentials) =>
      authService.login(credentials?.email ?? '', credentials?.password ?? '', {
        remember: callingWindow !== undefined,
        menu: credentials?.menu,
      }),
    'window',
  );

  handle(
    IpcChannel.AUTH_VALIDATE_TOKEN,
    (_window, request) => authService.validateToken(request?.token ?? ''),
    'staff',
  );

  // Nothing to do in the back end: the window deletes its stored session token.
  handle(IpcChannel.AUTH_LOGOUT, () => ({ success: true as const }), 'staff');

  handle(IpcChannel.AUTH_SILENT_LOGIN, () => authService.silentLogin(), 'window');

  // `cloud` carries the service's result separately, so `success` speaks only for the registration
  // itself; if that fails, the error is thrown.
  handle(
    IpcChannel.AUTH_REGISTER_ADMIN,
    async (_window, registration) => ({
      success: true as const,
      cloud: await authService.registerAdmin(registration),
    }),
    'window',
  );

  handle(
    IpcChannel.AUTH_CHANGE_PASSWORD,
    (_window, { userId, oldPass, newPass }) => done(() => authService.changePassword(userId, oldPass, newPass)),
    'window',
  );

  handle(
    IpcChannel.AUTH_UPDATE_PROFILE,
    async (_window, change) => ({ success: true as const, ...(await authService.updateProfile(change)) }),
    'window',
  );
}
