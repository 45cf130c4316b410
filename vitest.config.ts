import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** These load the app's modules anew for every device that starts, and need a process each. */
const HISTORIES = ['tests/devices-agree.test.ts', 'tests/crew-histories.test.ts'];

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
          // The app's users live at UTC+10: days and periods must come out right there.
          env: { TZ: 'Australia/Brisbane' },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/**/*.test.ts'],
          exclude: HISTORIES,
          environment: 'node',
          // One after the other in the same process: loading browser driver and database takes
          // longer than many a journey.
          isolate: false,
          testTimeout: 300_000,
          expect: { poll: PATIENT },
          // Browser, backend and databases start in them, in all files at once.
          hookTimeout: 300_000,
          env: { TZ: 'Australia/Brisbane' },
        },
      },
    ],
  },
});
