import { build, installDependencies } from './setup.mjs';

installDependencies();
await build();
await import('../dist/main/index.js');
