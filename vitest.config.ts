import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { chromiumPath, FAKE_MEDIA } from './tools/chromium.js';

/** Test files run side by side, and a camera has one size for all: who changes it takes the last one. */
const TWO_CAMERAS = '--use-fake-device-for-media-stream=device-count=2';

/** What a page shows "soon" may take its time on a busy machine. */
const PATIENCE = { timeout: 15_000 };

/** Ms. On such a machine a test with the real services takes many times longer than usual. */
const TIMEOUTS = { testTimeout: 60_000, hookTimeout: 60_000 };

const units = ['src/**', 'local-services/**', 'shell/**', 'scripts/**', 'tools/**'];

export default defineConfig({
  plugins: [react()],
  // Without both, the first run after a new import bundles React again half way through a test.
  optimizeDeps: { force: true, entries: ['index.html', 'src/**/*.{ts,tsx}'] },
  test: {
    pool: 'threads',
    ...TIMEOUTS,
    expect: { poll: PATIENCE },
    setupFiles: ['tools/patience.ts'],
    // Only a test that fails shows its log.
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: units.map((folder) => `${folder}/*.test.ts`),
          exclude: ['**/*.browser.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'dom',
          environment: 'jsdom',
          include: ['src/**/*.test.tsx'],
          exclude: ['**/*.browser.test.tsx'],
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['src/**/*.browser.test.{ts,tsx}'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: chromiumPath(), args: [...FAKE_MEDIA, TWO_CAMERAS] },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        // People in a class: whole pages against the built page and services.
        extends: true,
        test: {
          name: 'class',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          // They would else test the build of before the last change.
          globalSetup: 'tools/fresh-build.js',
        },
      },
    ],
  },
});
