import { defineConfig, type TestProjectConfiguration } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import { availableParallelism } from 'node:os'
import { stepTimeout } from './e2e/stepTimeout.ts'
import { findChromium } from './scripts/findChromium.mjs'
import { findPostgres } from './scripts/findPostgres.mjs'

// The time zone of the server and the phones.
process.env.TZ = 'Asia/Shanghai'

// In the folder of a real server, tests would otherwise call the company's WeChat and gateways.
process.env.SETTINGS_FILE = 'settings.env'

/** In milliseconds: an end-to-end test takes minutes, and more on the slow, busy machines of `.ci/run`. */
const longestTest = process.env.PATIENT_TESTS ? 1_800_000 : 600_000
const limits = { testTimeout: longestTest, hookTimeout: longestTest }

// Test files share a process: each must undo its changes to global state.
const server = { ...limits, isolate: false, globalSetup: 'server/testing/prepare.ts' }

/**
 * Tests that are left out when the date is faked (`npm test -- --on …`): PostgreSQL's timers don't work then, and
 * deadlocks would last forever.
 */
const needsTimers = ['server/database/{runningTotals,postgres}.test.ts']

/**
 * Server tests run on PostgreSQL if it is installed, and otherwise on the embedded database. Tests that concern the
 * embedded database always run on it.
 */
const serverTests: TestProjectConfiguration[] = findPostgres()
  ? [
      {
        extends: true,
        test: {
          ...server,
          name: 'server',
          include: ['server/**/*.test.ts'],
          exclude: process.env.FAKETIME ? needsTimers : [],
        },
      },
      {
        extends: true,
        test: {
          ...server,
          name: 'embedded',
          include: ['server/{database/{runningTotals,migrations},calls/calls,domain/backups,api/crm/selling}.test.ts'],
        },
      },
    ]
  : [{ extends: true, test: { ...server, name: 'server', include: ['server/**/*.test.ts'] } }]

/**
 * Number of end-to-end tests that run at once. Each needs one and a half processors for its server and browser, and a
 * gigabyte of memory.
 */
const journeysAtOnce = Math.max(
  1,
  Math.min(Math.ceil(availableParallelism() / 1.5), Math.floor(process.availableMemory() / 2 ** 30)),
)

/** Starts the longest end-to-end tests first, which would otherwise run alone at the end. */
class LongFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLong = ({ moduleId }: TestSpecification) => /\/e2e\/(accessibility|retry|untouchedForms)/.test(moduleId)
    const sorted = await super.sort(files)
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))]
  }
}

const journeys: TestProjectConfiguration = {
  extends: true,
  test: {
    name: 'journeys',
    include: ['e2e/**/*.test.ts'],
    globalSetup: 'e2e/prepare.ts',
    ...limits,
    expect: { poll: { timeout: stepTimeout } },
    maxWorkers: journeysAtOnce,
    // End-to-end tests run last: other tests would take the processors from their browsers.
    sequence: { groupOrder: 1 },
  },
}

export default defineConfig({
  resolve: { alias: { '@': import.meta.dirname } },
  test: {
    sequence: { sequencer: LongFirst },
    projects: [
      {
        extends: true,
        test: { ...limits, name: 'rules', include: ['{rules,products,app,scripts}/**/*.test.ts'], isolate: false },
      },
      ...serverTests,
      ...(findChromium() ? [journeys] : []),
    ],
  },
})
