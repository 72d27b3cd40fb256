import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';

import { backupService } from '../services/backup.service';
import { attemptOr, failureOf } from './attempt';
import { handle } from './register';

const MODULE = 'Backup';

export function registerBackupHandlers(): void {
  handle(IpcChannel.BACKUP_CREATE, () => outcomeOf(async () => ({ path: await backupService.createBackup() })));

  handle(IpcChannel.BACKUP_LIST, () =>
    attemptOr([], MODULE, 'Failed to list backups', () => backupService.listBackups()),
  );

  // Only for this computer's own windows: nobody should delete or restore backups from a phone.
  handle(
    IpcChannel.BACKUP_DELETE,
    (_event, filename) =>
      attemptOr(false, MODULE, 'Failed to delete backup', () => backupService.deleteBackup(filename)),
    'window',
  );
  handle(
    IpcChannel.BACKUP_RESTORE,
    (_event, path) =>
      outcomeOf(async () => {
        await backupService.restoreBackup(path);
        return {};
      }),
    'window',
  );

  handle(IpcChannel.BACKUP_GET_FOLDER, () => backupService.getBackupFolder(), 'window');
}

/**
 * Runs an action and turns an error into a failed outcome. Doesn't log it, because the backup service has already done
 * so.
 */
async function outcomeOf<Data extends object>(action: () => Promise<Data>): Promise<Outcome<Data>> {
  try {
    return { success: true, ...(await action()) };
  } catch (error) {
    return failureOf(error);
  }
}
