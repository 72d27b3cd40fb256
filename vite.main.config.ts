import { defineConfig } from 'vite';

/**
 * The back end: dist/main/index.js. In one file it starts in two thirds of the time. Outside it stay the packages that
 * bring binaries, and those that are loaded only when they are needed.
 */
export default defineConfig({
  resolve: { tsconfigPaths: true },
  ssr: {
    noExternal: true,
    external: ['better-sqlite3', 'sharp', 'serialport', 'bcrypt', 'puppeteer-core', 'pino', 'baileys'],
  },
  build: {
    ssr: 'src/main/index.ts',
    target: 'node20',
    outDir: 'dist/main',
    emptyOutDir: true,
    copyPublicDir: false,
    chunkSizeWarningLimit: 5000,
  },
});
