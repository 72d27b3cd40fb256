import { defineConfig } from 'vite';

/** The back end: dist/main/index.js, run by Node with the packages of node_modules. */
export default defineConfig({
  resolve: { tsconfigPaths: true },
  build: { ssr: 'src/main/index.ts', target: 'node20', outDir: 'dist/main', emptyOutDir: true, copyPublicDir: false },
});
