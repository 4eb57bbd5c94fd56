import { PageSizes, PDFDocument, type RGB, rgb } from '@cantoo/pdf-lib'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'
import type { AssistantChartSpec } from '@/services/assistant/assistant-conversations'
import { createTextSetter } from '@/shared/pdf/pdf-text'
import { wrapText } from '@/shared/pdf/wrap-text'
import type { AssistantMessage } from '../ask-service'

export interface TranscriptHeading {
  title: string
  createdAt: string
  assistantName: string
  timeZone: string
}
export type TranscriptMessage = Pick<AssistantMessage, 'role' | 'content' | 'charts'>
/** PNG bytes by the chart's id. */
export type ChartPictures = Map<string, Uint8Array>

const [PAGE_WIDTH, PAGE_HEIGHT] = PageSizes.A4
const MARGIN = 48
const TEXT_WIDTH = PAGE_WIDTH - 2 * MARGIN

interface Style {
  size: number
  color: RGB
  bold?: boolean
  indent?: number
}

const STYLES = {
  title: { size: 18, bold: true, color: rgb(0.07, 0.09, 0.15) },
  meta: { size: 9, color: rgb(0.45, 0.48, 0.55) },
  merchant: { size: 10, bold: true, color: rgb(0.23, 0.51, 0.96) },
  assistant: { size: 10, bold: true, color: rgb(0.07, 0.09, 0.15) },
  message: { size: 10, color: rgb(0.15, 0.16, 0.2) },
  chartTitle: { size: 9.5, bold: true, color: rgb(0.25, 0.27, 0.32) },
  tableHeader: { size: 8.5, bold: true, indent: 8, color: rgb(0.4, 0.42, 0.48) },
  tableRow: { size: 8.5, indent: 8, color: rgb(0.25, 0.27, 0.32) },
} satisfies Record<string, Style>

const PLAIN_SIGNS: [RegExp, string][] = [
  [/[‘’]/g, "'"],
  [/[“”]/g, '"'],
  [/[–—•·]/g, '-'],
  [/…/g, '...'],
  [/→/g, '->'],
  [/≤/g, '<='],
  [/≥/g, '>='],
  [/[\t\u202f]/g, ' '],
  [/(?![©®])\p{Extended_Pictographic}|\p{Emoji_Modifier}|\ufe0f/gu, ''],
]

/** Plain punctuation and no emoji. Other scripts stay: the text setter finds fonts for them. */
const toPdfSafeText = (text: string) =>
  PLAIN_SIGNS.reduce((plain, [sign, by]) => plain.replace(sign, by), text)

const stripMarkdownForPdf = (text: string) =>
  text
    .replace(/\*\*([^*]+)\*\*/g, '$1')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/^#{1,4}[ \t]+/gm, '')

/** A cursor that runs down the pages. */
async function openPages(pdf: PDFDocument) {
  const setLine = await createTextSetter(pdf)
  let page = pdf.addPage(PageSizes.A4)
  let y = PAGE_HEIGHT - MARGIN

  function makeRoom(height: number): void {
    if (y - height >= MARGIN) return
    page = pdf.addPage(PageSizes.A4)
    y = PAGE_HEIGHT - MARGIN
  }

  return {
    makeRoom,
    skip(height: number): void {
      y -= height
    },
    async write(text: string, style: Style): Promise<void> {
      const { size, color, indent = 0 } = style
      for (const paragraph of toPdfSafeText(text).split(/\r?\n/)) {
        const lines = await wrapText(setLine, paragraph, style, TEXT_WIDTH - indent)
        for (const line of lines.length ? lines : [null]) {
          makeRoom(size + 5)
          line?.draw(page, MARGIN + indent, y - size, size, color)
          y -= size + 5
        }
      }
    },
    rule(): void {
      makeRoom(1)
      const color = rgb(0.85, 0.87, 0.9)
      page.drawLine({ start: { x: MARGIN, y }, end: { x: MARGIN + TEXT_WIDTH, y }, thickness: 0.5, color })
    },
    /** False where the bytes are no picture. */
    async picture(png: Uint8Array): Promise<boolean> {
      const image = await pdf.embedPng(png).catch(() => null)
      if (!image) return false
      const height = (image.height * TEXT_WIDTH) / image.width
      makeRoom(height + 10)
      page.drawImage(image, { x: MARGIN, y: y - height, width: TEXT_WIDTH, height })
      y -= height + 12
      return true
    },
    async number(): Promise<void> {
      for (const [index, each] of pdf.getPages().entries()) {
        const line = await setLine(`${index + 1} / ${pdf.getPageCount()}`)
        line.draw(each, MARGIN + TEXT_WIDTH - 40, MARGIN - 22, 8, rgb(0.6, 0.63, 0.68))
      }
    },
  }
}

type Pages = Awaited<ReturnType<typeof openPages>>

async function writeChart(pages: Pages, { title, xKey, series, rows }: AssistantChartSpec, png?: Uint8Array) {
  pages.makeRoom(16)
  await pages.write(title, STYLES.chartTitle)
  if (png && (await pages.picture(png))) return
  const cells = (values: unknown[]) => values.map((value) => value ?? '').join('   |   ')
  await pages.write(cells([xKey, ...series.map(({ label }) => label)]), STYLES.tableHeader)
  for (const row of rows)
    await pages.write(cells([row[xKey], ...series.map(({ key }) => row[key])]), STYLES.tableRow)
  pages.skip(8)
}

/** A chart without a picture is written as a table. */
export async function buildTranscriptPdf(
  { title, createdAt, assistantName, timeZone }: TranscriptHeading,
  messages: TranscriptMessage[],
  makePictures: (charts: AssistantChartSpec[]) => Promise<ChartPictures>,
): Promise<Uint8Array> {
  const allCharts = messages.flatMap(({ charts }) => charts ?? [])
  const pictures = allCharts.length ? await makePictures(allCharts) : undefined
  const pdf = await PDFDocument.create()
  const pages = await openPages(pdf)

  await pages.write(title, STYLES.title)
  pages.skip(2)
  await pages.write(
    `${formatStoreDateTime(createdAt, timeZone)} · ${formatCount(messages.length, 'message')}`,
    STYLES.meta,
  )
  pages.skip(6)
  pages.rule()
  pages.skip(16)
  for (const { role, content, charts } of messages) {
    pages.makeRoom(24)
    await (role === 'user'
      ? pages.write('You', STYLES.merchant)
      : pages.write(assistantName, STYLES.assistant))
    pages.skip(1)
    await pages.write(stripMarkdownForPdf(content), STYLES.message)
    pages.skip(6)
    for (const chart of charts ?? []) await writeChart(pages, chart, pictures?.get(chart.id))
    pages.skip(8)
  }
  await pages.number()
  return pdf.save()
}
