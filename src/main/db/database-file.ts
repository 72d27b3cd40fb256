import { join } from 'node:path';

import { APP_CONFIG } from '../config/app.config';
import { userDataFolder } from '../config/paths';

export const databaseFile = join(userDataFolder, APP_CONFIG.DATABASE_NAME);

/** The path of an unpacked backup, right beside the database that it is going to replace. */
export const incomingFile = (file: string): string => `${file}.tmp`;
