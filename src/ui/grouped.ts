/** Sorts options under their group's name ('' for none), groups in the order in which each first occurs. */
export function grouped<T extends { group?: string }>(
  options: readonly T[],
): [group: string, options: T[]][] {
  const groups = new Map<string, T[]>()
  for (const option of options) {
    const name = option.group ?? ''
    const members = groups.get(name)
    if (members) members.push(option)
    else groups.set(name, [option])
  }
  return [...groups]
}
