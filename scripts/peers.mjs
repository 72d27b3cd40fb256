/*
 * Bundles and runs the peers program without building the hub.
 */
import { pathToFileURL } from 'node:url';

import { buildProgram, installDependencies } from './setup.mjs';

installDependencies();
await import(pathToFileURL(await buildProgram('tests/peers/index.ts')).href);
