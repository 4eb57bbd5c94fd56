/*
 * Turns rows into CSV text or workbook sheets by way of columns, each a heading with a function of
 * the row, and saves the result as a file. Whoever builds the columns passes in a CellFormat,
 * which decides whether amounts and times become text or stay numbers and dates. Headings and
 * cells are read from the same list of columns, so they can't get out of step.
 */
import { toCsv } from '@/foundation/files/csv'
import { saveFile } from '@/foundation/files/save-file'
import type { SheetContent } from '@/foundation/files/workbook'
import { writeWorkbook } from '@/foundation/files/write-workbook'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { roundToCents } from '@/foundation/money/money'
import { storeClock } from '@/services/reports/report-periods'

type Cell = string | number | Date

/** A named column of a file, with its values. */
export type ExportColumn<T> = readonly [name: string, value: (row: T) => Cell]

/** How a file writes amounts and times. */
export interface CellFormat {
  amount(amount: number | null | undefined): Cell
  time(time: string, timeZone: string): Cell
}

export const TEXTS: CellFormat = {
  // A missing amount is written like zero: 12.5 gives "12.50", null gives "0.00".
  amount: (amount) => (amount ?? 0).toFixed(2),
  time: formatStoreDateTime,
}

/** A workbook's formulas, filters and order need numbers and dates. */
export const VALUES: CellFormat = {
  amount: (amount) => roundToCents(amount ?? 0),
  // Gives the time as the store's clocks show it, since a date cell in a sheet carries no zone.
  time: (time, timeZone) => storeClock(timeZone, Date.parse(time)),
}

const linesOf = <T>(rows: readonly T[], columns: readonly ExportColumn<T>[]): Cell[][] =>
  rows.map((row) => columns.map(([, value]) => value(row)))

const namesOf = <T>(columns: readonly ExportColumn<T>[]) => columns.map(([name]) => name)

/**
 * Unlike a sheet, the text keeps its line of headings when there are no rows.
 */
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
  // If writing the workbook fails, the promise rejects before anything is saved.
  const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
  saveFile(new File([await writeWorkbook(sheets)], fileName, { type }))
}
