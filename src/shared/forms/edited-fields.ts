import { differences, hashOf } from '@/shared/forms/differences'

const isEmpty = (value: unknown) => (Array.isArray(value) ? value.length === 0 : (value ?? '') === '')

/** To a form, a missing value, an empty text and an empty list are the same. */
export const isSameValue = (one: unknown, other: unknown) =>
  (isEmpty(one) && isEmpty(other)) || hashOf(one) === hashOf(other)

/**
 * What an edit writes of a stored record: the rest may have been changed in another window since this one loaded it.
 * The fields of a group, such as an amount and its currency, are written together.
 */
export function editedFields<Fields extends object>(
  fields: Fields,
  stored: { [Name in keyof Fields]?: unknown },
  ...groups: (keyof Fields)[][]
): Partial<Fields> {
  const editedValues = differences(fields, stored)
  for (const name of Object.keys(editedValues) as (keyof Fields)[]) {
    if (isSameValue(editedValues[name], stored[name])) delete editedValues[name]
  }
  for (const group of groups) {
    if (group.some((name) => name in editedValues))
      for (const name of group) editedValues[name] = fields[name]
  }
  return editedValues
}
