import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        test: {
          name: 'rules',
          include: ['src/**/*.test.ts', 'backend/**/*.test.ts', 'desktop/**/*.test.ts'],
          environment: 'node',
          // The first start of the backend on a machine makes its database.
          hookTimeout: 60_000,
          // The app's users live at UTC+10: days and periods must come out right there.
          env: { TZ: 'Australia/Brisbane' },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/**/*.test.ts'],
          environment: 'node',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          env: { TZ: 'Australia/Brisbane' },
        },
      },
    ],
  },
});
