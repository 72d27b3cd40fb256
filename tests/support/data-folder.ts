import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'zarnfood-test-'));
process.env.ZARNFOOD_DATA = folder;
// Port 9 refuses connections at once: a test without stand-ins neither reaches outside servers nor waits for them.
process.env.ZARNFOOD_CENTRAL_URL ??= 'http://127.0.0.1:9';
process.env.ZARNFOOD_MENU_URL ??= 'http://127.0.0.1:9';
process.env.ZARNFOOD_WHATSAPP_URL ??= 'http://127.0.0.1:9';
// Port 0 takes any free port, because several test files start hubs at the same time.
process.env.ZARNFOOD_NETWORK_PORT = '0';

afterAll(() => rmSync(folder, { recursive: true, force: true }));
