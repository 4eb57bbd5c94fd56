/*
 * Draws a loaded statement as a PDF, from the same sections that the screen shows. The position
 * pdf.y is shared by the helpers and moves down the page as they draw, so each step has to be
 * awaited before the next one starts. Each kind has its own branch that draws its sections, closes
 * with a result or a summary and returns the file.
 */
import type { RGB } from '@cantoo/pdf-lib'
import type { ReportContext } from '@/shared/reports/report-files'
import { INK, MARGIN, ReportPdf, WIDTH } from '@/shared/reports/report-pdf'
import { revaluedStockNote } from '@/shared/reports/revalued-stock'
import {
  balanceSections,
  cashFlowSections,
  type Figure,
  hasMoved,
  incomeSections,
  revaluationOf,
  type Section,
  type Statement,
  subtitleOf,
} from './statement-sections'

const TITLES = {
  'income-statement': 'Income Statement (Profit & Loss)',
  'balance-sheet': 'Balance Sheet',
  'cash-flow': 'Cash Flow Statement',
}

/**
 * The plain look is the default for sections; the emphasized one is for the cash flow summary. The
 * room is what a section asks for before it starts, and a taller look needs more of it.
 */
const REGULAR = { room: 40, headSize: 11, size: 10, padding: 6, grid: 0.1, bold: false }
const EMPHASIZED = { room: 50, headSize: 12, size: 11, padding: 8, grid: 0.8, bold: true }

export async function statementPdf(statement: Statement, context: ReportContext): Promise<File> {
  const pdf = await ReportPdf.start(context, TITLES[statement.kind], subtitleOf(statement))
  pdf.y += 20
  // Amounts become formatted prices here, where the CSV keeps bare numbers.
  const cellsOf = ([label, amount]: Figure) => [label, context.formatPrice(amount)]

  // The total is added as a last row and is bold in either look. The gap is left below the table
  // for whatever comes next.
  async function section({ title, lines, total }: Section, color: RGB, gap = 15, look = REGULAR) {
    // Enough for the title, the head and a first row.
    pdf.need(look.room + 10)
    await pdf.text(title, MARGIN, pdf.y, { size: 14, bold: true, color })
    pdf.y += 12
    await pdf.table({
      ...look,
      columns: [{ width: 110 }, { width: 60, numeric: true }],
      head: {
        cells: [statement.kind === 'cash-flow' ? 'Description' : 'Account', 'Amount'],
        size: look.headSize,
        fill: color,
      },
      rows: [
        ...lines.map((line) => ({ cells: cellsOf(line), bold: look.bold })),
        { cells: cellsOf(total), bold: true },
      ],
    })
    pdf.y += gap
  }

  // Draws a framed line with the label on the left and the amount on the right. It leaves pdf.y
  // where it was, so anything drawn after it must first move down.
  async function result(
    [label, amount]: Figure,
    color: RGB,
    look: { height: number; labelSize: number; size: number },
  ) {
    pdf.need(30)
    pdf.box(MARGIN, pdf.y - 5, WIDTH - 2 * MARGIN, look.height, { border: 1, borderColor: color })
    await pdf.text(label, 25, pdf.y + 8, { size: look.labelSize, bold: true, color })
    await pdf.text(context.formatPrice(amount), WIDTH - 25, pdf.y + 8, {
      size: look.size,
      bold: true,
      color,
      align: 'right',
    })
  }

  if (statement.kind === 'income-statement') {
    const { revenue, expenses } = incomeSections(statement)
    await section(revenue, INK.green)
    await section(expenses, INK.red)
    // A net income of exactly 0 counts as no loss and is green.
    await result(['NET INCOME:', statement.netIncome], statement.netIncome < 0 ? INK.red : INK.green, {
      height: 25,
      labelSize: 16,
      size: 18,
    })
    // The frame starts 5 above pdf.y and is 25 high, so it ends 20 below; moving 28 leaves 8
    // between it and the note.
    const revalued = revaluedStockNote(revaluationOf(statement), context.formatPrice)
    if (revalued) {
      pdf.y += 28
      pdf.need(40)
      await pdf.paragraph(revalued, { size: 10, leading: 5 })
    }
    return pdf.toFile('income-statement')
  }
  if (statement.kind === 'balance-sheet') {
    const { assets, liabilities, equity } = balanceSections(statement)
    await section(assets, INK.green)
    await section(liabilities, INK.red)
    await section(equity, INK.indigo, 20)
    // The sum stands on no field of its own. With liabilities of 2000 and equity of 6000 it prints
    // 8000, to be held against total assets.
    await result(
      ['Total Liabilities & Equity:', statement.totalLiabilities + statement.totalEquity],
      INK.text,
      { height: 20, labelSize: 14, size: 14 },
    )
    return pdf.toFile('balance-sheet')
  }
  // The two branches above have returned, so only a cash flow is left and its fields can be read.
  const { operating, investing, financing } = cashFlowSections(statement)
  await section(operating, INK.indigo, 20)
  if (hasMoved(statement.investingActivities)) await section(investing, INK.indigo, 20)
  if (hasMoved(statement.financingActivities)) await section(financing, INK.indigo, 20)
  // Shaped as a section so that the same table code can draw it, with the closing cash in the
  // place of the total.
  const summary: Section = {
    title: 'CASH FLOW SUMMARY',
    lines: [
      ['Net Change in Cash', statement.netCashFlow],
      ['Cash at Beginning of Period', statement.beginningCashBalance],
    ],
    total: ['Cash at End of Period', statement.endingCashBalance],
  }
  await section(summary, INK.charcoal, 0, EMPHASIZED)
  return pdf.toFile('cash-flow-statement')
}
