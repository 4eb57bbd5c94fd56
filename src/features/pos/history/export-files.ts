import { toCsv } from '@/foundation/files/csv'
import { saveFile } from '@/foundation/files/save-file'
import type { SheetContent } from '@/foundation/files/workbook'
import { writeWorkbook } from '@/foundation/files/write-workbook'
import { roundToCents } from '@/foundation/money/money'

type Cell = string | number

/** A named column of a file, with its values. */
export type ExportColumn<T> = readonly [name: string, value: (row: T) => Cell]

/** How a file writes an amount: a CSV as text, and a workbook as a number, so that formulas can use it. */
export type WriteAmount = (amount: number | null | undefined) => Cell

export const money = (amount: number | null | undefined) => (amount ?? 0).toFixed(2)

export const moneyCell = (amount: number | null | undefined) => roundToCents(amount ?? 0)

const linesOf = <T>(rows: readonly T[], columns: readonly ExportColumn<T>[]): Cell[][] =>
  rows.map((row) => columns.map(([, value]) => value(row)))

const namesOf = <T>(columns: readonly ExportColumn<T>[]) => columns.map(([name]) => name)

export function csvOf<T>(rows: readonly T[], columns: readonly ExportColumn<T>[]): string {
  return toCsv([namesOf(columns), ...linesOf(rows, columns)])
}

export function downloadCsv(text: string, fileName: string): void {
  saveFile(new File([text], fileName, { type: 'text/csv;charset=utf-8;' }))
}

/** Without rows a sheet is empty. */
export function sheetOf<T>(
  name: string,
  rows: readonly T[],
  columns: readonly ExportColumn<T>[],
): SheetContent {
  return { name, lines: rows.length ? [namesOf(columns), ...linesOf(rows, columns)] : [] }
}

export async function downloadWorkbook(sheets: SheetContent[], fileName: string): Promise<void> {
  const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
  saveFile(new File([await writeWorkbook(sheets)], fileName, { type }))
}
