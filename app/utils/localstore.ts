/** "7.teamInfo": the team's id, then the name. Values of no team begin with "ALL." or have only a name. */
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

/** Deletes what is stored for one team, or everything when somebody else signs in. */
export function forget(teamId?: string) {
  for (const key of Object.keys(localStorage)) {
    if (!teamId || key.startsWith(`${teamId}.`)) localStorage.removeItem(key)
  }
}
