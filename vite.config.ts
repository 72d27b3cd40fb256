import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/** The pages: dist/renderer, or live on port 5183 while developing. */
export default defineConfig({
  root: 'src/renderer',
  base: './',
  plugins: [react(), tailwindcss()],
  resolve: { tsconfigPaths: true },
  server: { port: 5183, strictPort: true, host: '127.0.0.1' },
  build: {
    // The last ones for a kitchen's Windows 7 and a waiter's iPhone 7.
    target: ['chrome109', 'safari15.6'],
    outDir: '../../dist/renderer',
    emptyOutDir: true,
    chunkSizeWarningLimit: 1000,
  },
});
