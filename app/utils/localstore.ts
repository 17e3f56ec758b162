/**
 * Key in localStorage: "7.teamInfo" is the value `teamInfo` of team 7. Values that belong to no team have keys such as
 * "ALL.userId" or "sessionId".
 */
const keyOf = (teamId: string, key: string) => (teamId ? `${teamId}.${key}` : key)

export function getValue<T>(teamId: string, key: string): T | undefined {
  try {
    const stored = localStorage.getItem(keyOf(teamId, key))
    return stored === null ? undefined : (JSON.parse(stored) as T)
  } catch {
    return undefined
  }
}

export function setValue(teamId: string, key: string, value: unknown) {
  try {
    localStorage.setItem(keyOf(teamId, key), JSON.stringify(value))
  } catch {
    // If the device's storage is full, the value is simply not remembered.
  }
}

/** Deletes what the device stores for one team. Without `teamId`, deletes everything. */
export function deleteStoredValues(teamId?: string) {
  for (const key of Object.keys(localStorage)) {
    if (!teamId || key.startsWith(`${teamId}.`)) localStorage.removeItem(key)
  }
}
