/**
 * A stored selection, such as the permissions of a role, with what one window has added to it and taken out since it
 * loaded it: others may have changed the rest meanwhile.
 */
export function mergedSelection(stored: string[], seen: string[], chosen: string[]): string[] {
  const [before, after] = [new Set(seen), new Set(chosen)]
  const kept = stored.filter((one) => after.has(one) || !before.has(one))
  return [...new Set([...kept, ...chosen.filter((one) => !before.has(one))])]
}
