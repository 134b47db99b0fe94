import { defineConfig } from 'vitest/config';
import { vitePageScripts } from './scripts/pageScripts.mjs';

export default defineConfig({
  plugins: [vitePageScripts],
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'test/**/*.test.ts'],
    testTimeout: 20_000,
    hookTimeout: 60_000,
  },
});
