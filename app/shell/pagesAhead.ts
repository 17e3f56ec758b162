import type { Component } from 'vue'

type Pages = Record<string, () => Promise<Component>>

const prepared = new Set<Pages>()

/** Loads a page, and then, while the phone has nothing else to do, its neighbours: the next tap finds them there. */
export async function openAmong(table: () => Promise<{ pages: Pages }>, file: string) {
  const { pages } = await table()
  const page = await pages[file]!()
  if (!prepared.has(pages)) {
    prepared.add(pages)
    setTimeout(() => prepare(pages), 2000)
  }
  return page
}

async function prepare(pages: Pages) {
  const { connection } = navigator as { connection?: { saveData?: boolean } }
  if (connection?.saveData) return
  // One after the other, so that what the person does meanwhile needn't wait.
  for (const load of Object.values(pages)) await load().catch(() => prepared.delete(pages))
}
