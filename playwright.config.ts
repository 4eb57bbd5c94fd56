import { defineConfig, devices } from '@playwright/test'
import { testWorkers } from './scripts/test-workers.ts'
import { findChromium } from './scripts/tools.ts'

/** They take minutes each. Begun last, as by their names, they would keep one worker busy while the others wait. */
const LONG_TESTS = ['**/pages/*.spec.ts', '**/users/every-button.spec.ts']

export default defineConfig({
  testDir: 'tests',
  outputDir: 'test-results',
  globalSetup: './tests/support/global-setup.ts',
  fullyParallel: true,
  // Half of the processors, as Playwright would take, leaves many idle: tests wait for timers and for a single database.
  workers: testWorkers() ?? '75%',
  forbidOnly: Boolean(process.env.CI),
  reporter: [['list']],
  projects: [
    { name: 'long', testMatch: LONG_TESTS },
    { name: 'short', testIgnore: LONG_TESTS },
  ],
  timeout: 180_000,
  expect: { timeout: 20_000 },
  use: {
    ...devices['Desktop Chrome'],
    locale: 'en-US',
    timezoneId: 'Africa/Nairobi',
    screenshot: 'only-on-failure',
    // Recording nearly doubles the time of a run.
    trace: process.env.TRACE ? 'retain-on-failure' : 'off',
    launchOptions: {
      executablePath: findChromium() ?? undefined,
      args: [
        '--disable-gpu',
        '--disable-quic',
        '--no-first-run',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
      ],
    },
  },
})
