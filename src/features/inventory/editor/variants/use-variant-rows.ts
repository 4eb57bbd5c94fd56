import { useMemo } from 'react'
import { blankVariant, type VariantRow, withoutRow } from './variant-rows'

type ChangeRows = (next: (rows: VariantRow[]) => VariantRow[]) => void
export type Pricing = Pick<VariantRow, 'price' | 'cost_price' | 'threshold'>

export interface RowActions {
  change: (key: string, changes: Partial<VariantRow> | ((row: VariantRow) => Partial<VariantRow>)) => void
  changeMany: (keys: ReadonlySet<string>, changes: Partial<Pricing>) => void
  makeDefault: (key: string) => void
  add: () => void
  remove: (key: string) => void
  replace: (rows: VariantRow[]) => void
}

/** The row actions, with stable identities so that only a changed row re-renders. */
export function useRowActions(changeRows: ChangeRows): RowActions {
  return useMemo(
    () => ({
      change: (key, changes) =>
        changeRows((rows) =>
          rows.map((row) =>
            row.key === key ? { ...row, ...(typeof changes === 'function' ? changes(row) : changes) } : row,
          ),
        ),
      changeMany: (keys, changes) =>
        changeRows((rows) => rows.map((row) => (keys.has(row.key) ? { ...row, ...changes } : row))),
      makeDefault: (key) =>
        changeRows((rows) =>
          rows.map((row) =>
            row.is_default === (row.key === key) ? row : { ...row, is_default: row.key === key },
          ),
        ),
      add: () => changeRows((rows) => [...rows, blankVariant(rows.length === 0)]),
      remove: (key) => changeRows((rows) => withoutRow(rows, key)),
      replace: (rows) => changeRows(() => rows),
    }),
    [changeRows],
  )
}
