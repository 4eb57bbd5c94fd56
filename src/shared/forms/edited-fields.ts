import { differences } from '@/shared/forms/differences'

const isEmpty = (value: unknown) => (Array.isArray(value) ? value.length === 0 : (value ?? '') === '')

/**
 * What an edit dialog writes of a stored row: the rest may have been changed in another window since this one loaded it.
 * The fields of a group, such as an amount and its currency, are written together.
 */
export function editedFields<Fields extends object>(
  fields: Fields,
  stored: { [Name in keyof Fields]?: unknown },
  ...groups: (keyof Fields)[][]
): Partial<Fields> {
  const edited = differences(fields, stored)
  // A form turns what is missing into an empty text or list, which would erase what another window has filled in.
  for (const name of Object.keys(edited) as (keyof Fields)[]) {
    if (isEmpty(edited[name]) && isEmpty(stored[name])) delete edited[name]
  }
  for (const group of groups) {
    if (group.some((name) => name in edited)) for (const name of group) edited[name] = fields[name]
  }
  if (Object.keys(edited).length > 0) return edited
  // An update without any field finds no row, so the first one, usually the name, is written again.
  return Object.fromEntries(Object.entries(fields).slice(0, 1)) as Partial<Fields>
}
