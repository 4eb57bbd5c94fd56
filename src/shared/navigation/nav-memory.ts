const GROUP_MARK = '-nav-group:'

/** Groups are remembered for the tab's session only; older builds kept them for good. */
try {
  for (const key of Object.keys(localStorage)) if (key.includes(GROUP_MARK)) localStorage.removeItem(key)
} catch {}

export function readNavGroupExpanded(storageKey: string): boolean {
  try {
    return sessionStorage.getItem(storageKey) === '1'
  } catch {
    return false
  }
}

export function writeNavGroupExpanded(storageKey: string, expanded: boolean): void {
  try {
    sessionStorage.setItem(storageKey, expanded ? '1' : '0')
  } catch {}
}
