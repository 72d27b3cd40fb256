import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'zarnfood-test-'));
process.env.ZARNFOOD_DATA = folder;
// No test waits for, or reaches, anything outside this computer.
process.env.ZARNFOOD_CENTRAL_URL ??= 'http://127.0.0.1:9';
process.env.ZARNFOOD_MENU_URL ??= 'http://127.0.0.1:9';
process.env.ZARNFOOD_WHATSAPP_URL ??= 'http://127.0.0.1:9';
// Several hubs run side by side.
process.env.ZARNFOOD_NETWORK_PORT = '0';

afterAll(() => rmSync(folder, { recursive: true, force: true }));
