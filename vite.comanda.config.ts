import { defineConfig, mergeConfig } from 'vite';

import screens from './vite.config.ts';

/** The pages for waiters' phones: dist/zarncomanda, one script, which a weak network brings in one go. */
export default mergeConfig(
  screens,
  defineConfig({
    publicDir: false,
    build: {
      outDir: '../../dist/zarncomanda',
      rolldownOptions: { input: 'src/renderer/comanda.html', output: { codeSplitting: false } },
    },
  }),
);
