import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** These load the app's modules anew for every device that starts, and need a process each. */
const HISTORIES = ['tests/devices-agree.test.ts', 'tests/crew-histories.test.ts'];

const OF_THE_SERVER = 'tests/database-server.test.ts';

/** Run a second time where requests don't wait for each other: on a PostgreSQL server. */
const ON_A_SERVER = ['backend/**/*.test.ts', 'rail/**/*.test.ts', 'tests/quote-to-paid.test.ts'];

/** The app's users live at UTC+10: days and periods must come out right there. */
const ENVIRONMENT = { TZ: 'Australia/Brisbane', KESTRAVON_DATABASE_URL: '' };

/** On a busy machine everything takes its time. */
const PATIENT = { timeout: 90_000, interval: 50 };

/** What takes long begins first: the last files should be short ones, or all but one core go idle. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const rank = ({ moduleId, project }: TestSpecification) =>
      HISTORIES.some((history) => moduleId.endsWith(history))
        ? 0
        : project.name === 'rules'
          ? 2
          : 1;
    return (await super.sort(files)).sort((a, b) => rank(a) - rank(b));
  }
}

export default defineConfig({
  test: {
    silent: 'passed-only',
    sequence: { sequencer: LongestFirst },
    globalSetup: 'tests/fresh-databases.ts',
    projects: [
      {
        test: {
          name: 'rules',
          include: [
            'src/**/*.test.ts',
            'backend/**/*.test.ts',
            'rail/**/*.test.ts',
            'desktop/**/*.test.ts',
            ...HISTORIES,
          ],
          environment: 'node',
          setupFiles: 'tests/stand-ins.ts',
          // Only what hangs may fail by the clock, not what shares its machine.
          testTimeout: 180_000,
          hookTimeout: 180_000,
          expect: { poll: PATIENT },
          env: ENVIRONMENT,
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/**/*.test.ts'],
          exclude: [...HISTORIES, OF_THE_SERVER],
          environment: 'node',
          // One after the other in the same process: loading browser driver and database takes
          // longer than many a journey.
          isolate: false,
          // Else the style sheet of the backend's pages would be empty.
          css: true,
          testTimeout: 300_000,
          expect: { poll: PATIENT },
          // Browser, backend and databases start in them, in all files at once.
          hookTimeout: 300_000,
          env: ENVIRONMENT,
        },
      },
      {
        test: {
          name: 'on a server',
          include: [...ON_A_SERVER, OF_THE_SERVER],
          environment: 'node',
          globalSetup: 'tests/postgres-server.ts',
          setupFiles: ['tests/stand-ins.ts', 'tests/on-a-server.ts'],
          testTimeout: 300_000,
          hookTimeout: 300_000,
          expect: { poll: PATIENT },
          env: ENVIRONMENT,
        },
      },
    ],
  },
});
