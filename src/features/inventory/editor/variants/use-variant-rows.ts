/*
 * Holds the edits that the variants editor makes to its rows in the form. An action finds its rows
 * by key at the moment of the call, through getValues, so it works on the current order even if
 * the caller rendered earlier. Edits of one row go field by field to that row's paths, while bulk
 * edits write the whole array at once. Both first clear the errors of the fields they touch.
 */
import { useMemo } from 'react'
import { useFieldArray } from 'react-hook-form'
import { blankVariant, type VariantRow, type VariantsForm } from './variants-form'

export type Pricing = Pick<VariantRow, 'price' | 'cost_price' | 'threshold'>
type RowChanges = Partial<VariantRow>

/**
 * A key that is present with the value undefined counts as a change too.
 */
const fieldsOf = (changes: RowChanges) => Object.keys(changes) as (keyof VariantRow)[]
const EDITED = { shouldDirty: true }

/** Rows are named by their keys: an upload or a scan may end after rows above its own have gone. */
export interface RowActions {
  change: (key: string, changes: RowChanges | ((row: VariantRow) => RowChanges)) => void
  changeMany: (keys: ReadonlySet<string>, changes: Partial<Pricing>) => void
  makeDefault: (key: string) => void
  add: () => void
  remove: (key: string) => void
  replace: (rows: VariantRow[]) => void
}

/** The editor's variants as a field array. The actions have stable identities, so that only changed rows re-render. */
export function useVariantRows({ control, getValues, setValue, getFieldState, clearErrors }: VariantsForm) {
  const { fields, append, remove, replace } = useFieldArray({ control, name: 'variants', keyName: 'fieldId' })

  const actions = useMemo((): RowActions => {
    const rowsNow = () => getValues('variants')
    const forgetErrors = (rows: readonly number[], changes: RowChanges) => {
      const names = rows.flatMap((at) => fieldsOf(changes).map((field) => `variants.${at}.${field}` as const))
      // Typing in a field that has no error leaves the form's error state alone.
      const invalid = names.filter((name) => getFieldState(name).error)
      if (invalid.length > 0) clearErrors(invalid)
    }
    const changeRow = (at: number, changes: RowChanges) => {
      forgetErrors([at], changes)
      for (const field of fieldsOf(changes)) setValue(`variants.${at}.${field}`, changes[field], EDITED)
    }
    return {
      change: (key, changes) => {
        const rows = rowsNow()
        const at = rows.findIndex((row) => row.key === key)
        const row = rows[at]
        if (row) changeRow(at, typeof changes === 'function' ? changes(row) : changes)
      },
      changeMany: (keys, changes) => {
        const rows = rowsNow()
        forgetErrors(
          [...rows.keys()].filter((at) => keys.has(rows[at]?.key ?? '')),
          changes,
        )
        // Rows outside the selection keep their object; selected ones become copies with the new
        // values.
        const next = rows.map((row) => (keys.has(row.key) ? { ...row, ...changes } : row))
        setValue('variants', next, EDITED)
      },
      makeDefault: (key) => {
        for (const [at, row] of rowsNow().entries()) {
          // Moving the default from the first row to the third writes those two and skips the
          // second.
          if (row.is_default !== (row.key === key)) changeRow(at, { is_default: row.key === key })
        }
      },
      add: () => append(blankVariant(rowsNow().length === 0), { shouldFocus: false }),
      remove: (key) => {
        remove(rowsNow().findIndex((row) => row.key === key))
        // A product always has one default variant.
        if (!rowsNow().some((row) => row.is_default)) changeRow(0, { is_default: true })
      },
      replace: (rows) => {
        // Errors are held by position, so those of the old rows would show up on the new ones.
        clearErrors('variants')
        replace(rows)
      },
    }
  }, [getValues, setValue, getFieldState, clearErrors, append, remove, replace])

  // The order of the keys is that of the rows, so a key's index is its row's place.
  return { keys: useMemo(() => fields.map(({ key }) => key), [fields]), actions }
}
