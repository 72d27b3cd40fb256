/*
 * Installs missing dependencies and rebuilds the parts whose sources have changed.
 */
import { build, installDependencies } from './setup.mjs';

installDependencies();
await build();
