/*
 * Prepares the hub, then bundles and runs the demo here.
 */
import { pathToFileURL } from 'node:url';

import { build, buildProgram, installDependencies } from './setup.mjs';

installDependencies();
await build();
await import(pathToFileURL(await buildProgram('tests/peers/demo.ts')).href);
