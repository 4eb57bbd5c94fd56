import { calledOff } from '@/foundation/backend/error-toast'
import { editedFields, isSameValue } from '@/shared/forms/edited-fields'

export type ConflictChoice = 'mine' | 'theirs'
/** Gets the names of the fields that two people have changed; null saves nothing. */
type AskAboutConflict = (fields: string[]) => Promise<ConflictChoice | null>

const refuse: AskAboutConflict = async () => null
let ask = refuse

/** For the dialog that asks, and for tests. Returns what takes the answer back. */
export function answerConflicts(answer: AskAboutConflict): () => void {
  ask = answer
  return () => {
    if (ask === answer) ask = refuse
  }
}

/**
 * `editedFields` for a record with a price, a budget, or a whole text or list, which two people may work on at once. Where
 * somebody else has changed an edited field since this window has `seen` it, the person chooses whose version stays.
 */
export async function mergedEdits<Fields extends object>(
  fields: Fields,
  seen: { [Name in keyof Fields]?: unknown },
  readAgain: () => Promise<{ [Name in keyof Fields]?: unknown }>,
  ...groups: (keyof Fields)[][]
): Promise<Partial<Fields>> {
  const editedValues = editedFields(fields, seen, ...groups)
  let lastRead = seen
  // The question may stay open for a while, in which more can change.
  while (Object.keys(editedValues).length > 0) {
    const storedRecord = await readAgain()
    const disputedFields = (Object.keys(editedValues) as (keyof Fields & string)[]).filter(
      (name) =>
        !isSameValue(storedRecord[name], lastRead[name]) &&
        !isSameValue(storedRecord[name], editedValues[name]),
    )
    if (disputedFields.length === 0) break
    const choice = await ask(disputedFields)
    if (!choice) throw calledOff('Somebody else has changed this meanwhile, so nothing was saved.')
    if (choice === 'theirs') {
      // Their amount isn't one of what this person has chosen beside it.
      for (const name of disputedFields)
        for (const one of groups.find((group) => group.includes(name)) ?? [name]) delete editedValues[one]
    }
    lastRead = storedRecord
  }
  return editedValues
}

/** The same for procedures that take the whole record: what isn't edited is as it is stored now. */
export async function mergedRecord<Fields extends object>(
  fields: Fields,
  seen: { [Name in keyof Fields]?: unknown },
  readAgain: () => Promise<NoInfer<Fields>>,
): Promise<Fields> {
  const editedValues = await mergedEdits(fields, seen, readAgain)
  const storedRecord = await readAgain()
  const record = { ...fields }
  for (const name in record) record[name] = name in editedValues ? fields[name] : storedRecord[name]
  return record
}
