import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        test: {
          name: 'rules',
          include: [
            'src/**/*.test.ts',
            'backend/**/*.test.ts',
            'rail/**/*.test.ts',
            'desktop/**/*.test.ts',
          ],
          environment: 'node',
          setupFiles: 'tests/stand-ins.ts',
          // Only what hangs may fail by the clock, not what shares its machine.
          testTimeout: 60_000,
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
          // On a busy machine a change takes its time from one device to the other.
          expect: { poll: { timeout: 30_000, interval: 100 } },
          hookTimeout: 60_000,
          env: { TZ: 'Australia/Brisbane' },
        },
      },
    ],
  },
});
