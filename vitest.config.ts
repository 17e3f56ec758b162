import { defineConfig, type TestProjectConfiguration } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import { availableParallelism } from 'node:os'
import { longestWait } from './e2e/longestWait.ts'
import { findPostgres } from './scripts/findPostgres.mjs'

// As the server and the phones have it.
process.env.TZ = 'Asia/Shanghai'

/** A whole journey takes minutes. Where `.ci/run` asks for patience, a slow or busy machine fails nothing. */
const longestTest = process.env.PATIENT_TESTS ? 1_800_000 : 600_000
const limits = { testTimeout: longestTest, hookTimeout: longestTest }

// Files share their process: what one changes there, it sets back.
const server = { ...limits, isolate: false, globalSetup: 'server/testing/prepare.ts' }

/** On another day PostgreSQL's timers don't ring: of two calls that wait for each other, none would ever go on. */
const needsTimers = ['server/database/{keptTotals,postgres}.test.ts']

/** On PostgreSQL where it is installed, and then on the embedded database only what concerns it. */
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
          include: ['server/{database/{keptTotals,migrations},calls/calls,domain/backups}.test.ts'],
        },
      },
    ]
  : [{ extends: true, test: { ...server, name: 'server', include: ['server/**/*.test.ts'] } }]

/** Each keeps a processor and a half busy with its server and browser, in a gigabyte of memory. */
const journeysAtOnce = Math.max(
  1,
  Math.min(Math.ceil(availableParallelism() / 1.5), Math.floor(process.availableMemory() / 2 ** 30)),
)

/** Journeys through many pages come first, or they would go on alone in the end. A fresh clone takes them for short. */
class LongFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLong = ({ moduleId }: TestSpecification) => /\/e2e\/(accessibility|retry|untouchedForms)/.test(moduleId)
    const sorted = await super.sort(files)
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))]
  }
}

export default defineConfig({
  resolve: { alias: { '@': import.meta.dirname } },
  test: {
    sequence: { sequencer: LongFirst },
    projects: [
      {
        extends: true,
        test: { ...limits, name: 'rules', include: ['{rules,products,app}/**/*.test.ts'], isolate: false },
      },
      ...serverTests,
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/prepare.ts',
          ...limits,
          expect: { poll: { timeout: longestWait } },
          maxWorkers: journeysAtOnce,
          // After the others, which would take the processors from the browsers.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
