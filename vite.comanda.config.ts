import { defineConfig, mergeConfig } from 'vite';

import screens from './vite.config.ts';

/**
 * The pages for waiters' phones: dist/zarncomanda, one script, which a weak network brings in one go. Preact does what
 * React does for the desktop's pages, in a quarter of the size.
 */
export default mergeConfig(
  screens,
  defineConfig({
    publicDir: false,
    resolve: {
      alias: {
        'react/jsx-runtime': 'preact/jsx-runtime',
        'react-dom/client': 'preact/compat/client',
        'react-dom': 'preact/compat',
        react: 'preact/compat',
      },
    },
    build: {
      outDir: '../../dist/zarncomanda',
      rolldownOptions: { input: 'src/renderer/comanda.html', output: { codeSplitting: false } },
    },
  }),
);
