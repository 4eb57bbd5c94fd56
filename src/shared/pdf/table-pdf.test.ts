/*
 * Builds real PDFs from a small table and reads their text back page by page, so that fonts,
 * wrapping and page breaks are tested together. Font requests go to a stub that reads the files
 * from disk and records its calls.
 */
import { readFile } from 'node:fs/promises'
import { extractText } from 'unpdf'
import { expect, test, vi } from 'vitest'
import { buildTablePdf } from '@/shared/pdf/table-pdf'

const fetchFont = vi.fn(async (address: string) => new Response(await readFile(`.${address}`)))
vi.stubGlobal('fetch', fetchFont)

async function pagesOf(names: string[]) {
  const pdf = await buildTablePdf({
    title: 'Goods',
    subtitle: 'Today',
    columns: [
      { label: 'Name', width: 90, isNumeric: false },
      { label: 'Price', width: 48, isNumeric: true },
    ],
    rows: names.map((name) => [name, '12.5']),
    total: 'The end',
  })
  return (await extractText(new Uint8Array(pdf))).text
}

test('names keep their own letters, and fonts are fetched only for those that need one', async () => {
  expect((await pagesOf(['Crème brûlée']))[0]).toContain('Crème brûlée')
  // The recorded calls are never reset, so this has to come before the names that need fetched
  // fonts.
  expect(fetchFont).not.toHaveBeenCalled()
  const names = ['Чай', 'Żubr', '绿茶', 'Καφές']
  const [page] = await pagesOf(names)
  for (const name of names) expect(page).toContain(name)
})

test('nothing is lost between pages, not even of a cell that is longer than one', async () => {
  const words = Array.from({ length: 2000 }, (_, at) => `w${at}`)
  // A hundred short rows, then 1900 words in a single cell, which has to continue over several
  // pages.
  const pages = await pagesOf([...words.slice(0, 100), words.slice(100).join(' ')])
  expect(pages.join(' ').match(/w\d+/g)).toEqual(words)
  for (const page of pages) expect(page).toContain('Name Price')
  expect(pages.findIndex((page) => page.includes('The end'))).toBe(pages.length - 1)
})
