/** For settings forms, whose other values may have been changed in another window since this one loaded them. */
export function onlyEdited<Values extends object>(values: Values, dirtyFields: object): Partial<Values> {
  const edited: Partial<Values> = { ...values }
  for (const name in edited) if (!(name in dirtyFields)) delete edited[name]
  return edited
}
