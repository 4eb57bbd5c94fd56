import { hashKey } from '@tanstack/react-query'

// The database returns the keys of an object in its own order, to which this is blind.
export const hashOf = (value: unknown) => hashKey([value])

/** The fields of `after` that differ from `before`; those that are undefined aren't written, so they are left out. */
export function differences<Fields extends object>(
  after: Fields,
  before: { [Name in keyof Fields]?: unknown },
): Partial<Fields> {
  const changedFields: Partial<Fields> = {}
  for (const key of Object.keys(after) as (keyof Fields)[]) {
    const value = after[key]
    if (value !== undefined && hashOf(value) !== hashOf(before[key])) changedFields[key] = value
  }
  return changedFields
}
