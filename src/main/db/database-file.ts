import { join } from 'node:path';

import { APP_CONFIG } from '../config/app.config';
import { userDataFolder } from '../config/paths';

export const databaseFile = join(userDataFolder, APP_CONFIG.DATABASE_NAME);
