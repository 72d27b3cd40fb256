import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';

import { backupService } from '../services/backup.service';
import { failureOf } from './attempt';
import { handle } from './register';

export function registerBackupHandlers(): void {
  handle(IpcChannel.BACKUP_CREATE, () => outcomeOf(async () => ({ path: await backupService.createBackup() })));

  handle(IpcChannel.BACKUP_LIST, async () => {
    try {
      return await backupService.listBackups();
    } catch (error) {
      console.error('Failed to list backups:', error);
      return [];
    }
  });

  // Whoever may sell from a phone may not take the restaurant's data back to last month.
  handle(
    IpcChannel.BACKUP_DELETE,
    async (_event, filename) => {
      try {
        return await backupService.deleteBackup(filename);
      } catch (error) {
        console.error('Failed to delete backup:', error);
        return false;
      }
    },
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

/** The service has logged the failure already. */
async function outcomeOf<Data extends object>(action: () => Promise<Data>): Promise<Outcome<Data>> {
  try {
    return { success: true, ...(await action()) };
  } catch (error) {
    return failureOf(error);
  }
}
