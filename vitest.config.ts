import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  plugins: [react()],
  resolve: { tsconfigPaths: true },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'tests/**/*.test.ts'],
    // Each file gets a data folder and a database of its own before it loads anything.
    setupFiles: ['tests/support/data-folder.ts'],
    silent: 'passed-only',
    // Only a test that hangs reaches these limits. On a busy computer, a test in the browser may take 20 seconds, and
    // starting the browser more than 10.
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
