import { join } from 'node:path';

import { APP_CONFIG } from '../config/app.config';
import { userDataFolder } from '../config/paths';

export const databaseFile = join(userDataFolder, APP_CONFIG.DATABASE_NAME);

/** Where a database waits, beside the one in use, to take its place. */
export const incomingFile = (file: string): string => `${file}.tmp`;
