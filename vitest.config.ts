import { defineConfig, type TestProjectConfiguration } from 'vitest/config'
import { findPostgres } from './scripts/prepare.mjs'

// Files share their process: what one changes there, it sets back.
const server = { testTimeout: 600_000, hookTimeout: 600_000, isolate: false, globalSetup: 'server/prepareTests.ts' }

/** On PostgreSQL where it is installed, and then on the embedded database only what concerns it. */
const serverTests: TestProjectConfiguration[] = findPostgres()
  ? [
      {
        extends: true,
        test: { ...server, name: 'server', include: ['server/**/*.test.ts'] },
      },
      {
        extends: true,
        test: {
          ...server,
          name: 'embedded',
          include: ['server/{database/migrations,calls/calls,subjects/{backups,keptTotals}}.test.ts'],
        },
      },
    ]
  : [{ extends: true, test: { ...server, name: 'server', include: ['server/**/*.test.ts'] } }]

export default defineConfig({
  resolve: { alias: { '@': import.meta.dirname } },
  test: {
    env: { TZ: 'Asia/Shanghai' },
    projects: [
      { extends: true, test: { name: 'rules', include: ['{rules,products,app}/**/*.test.ts'], isolate: false } },
      ...serverTests,
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/prepare.ts',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 10_000 } },
          // After the others, which would take the processors from the browsers.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
