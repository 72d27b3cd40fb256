import { join } from 'node:path';

import { APP_CONFIG } from '../config/app.config';
import { isPackaged, userDataFolder } from '../config/paths';

// A development run keeps its data beside the code, unless it is told where.
const folder = isPackaged || process.env.ZARNFOOD_DATA ? userDataFolder : process.cwd();

export const databaseFile = join(folder, APP_CONFIG.DATABASE_NAME);
