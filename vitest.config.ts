import { defineConfig } from 'vitest/config'

const server = { include: ['server/**/*.test.ts'], testTimeout: 30_000, hookTimeout: 60_000 }
const postgres = process.env.TEST_DATABASE_URL

export default defineConfig({
  resolve: { alias: { '@': import.meta.dirname } },
  test: {
    projects: [
      { extends: true, test: { name: 'rules', include: ['{rules,products,app}/**/*.test.ts'] } },
      { extends: true, test: { ...server, name: 'server', env: { TEST_DATABASE_URL: '' } } },
      // The same tests on a database server, when one is there for them.
      ...(postgres
        ? [{ extends: true as const, test: { ...server, name: 'postgres', env: { TEST_DATABASE_URL: postgres } } }]
        : []),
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
