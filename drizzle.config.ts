/*
 * Tells drizzle-kit to derive PostgreSQL migrations from the table definitions, with column names
 * in snake_case.
 */
import { defineConfig } from 'drizzle-kit'

export default defineConfig({
  dialect: 'postgresql',
  schema: ['./server/database/columns.ts', './server/tables/*.ts'],
  out: './server/migrations',
  casing: 'snake_case',
})
