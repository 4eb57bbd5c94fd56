/*
 * Turns the text of a feed into a list of records. parseFeed picks the reader by format: CSV gives
 * records directly, while XML and JSON first become one document, in which findRecords looks for
 * the list and currencyIn for a currency. The readers work in pieces and wait for pause() between
 * them, so that a long feed doesn't block the event loop. Malformed or oversized input is refused
 * with brokenFeed.
 */
import Papa from 'papaparse'
import { SaxesParser } from 'saxes'
import { headerRowOf, LINES_LOOKED_AT } from '../../../src/foundation/files/header-row.ts'
import { readProtectedText } from '../../../src/foundation/files/spreadsheet-text.ts'
import type { Table } from '../../../src/services/products/files/file-columns.ts'
import { completeRows, TooManySizes } from '../../../src/services/products/files/shop-exports.ts'
import { HttpError } from '../edge-function.ts'
import { type Fields, hasWiderObject, isRecord, MAX_NESTING, nestsTooDeep } from '../json.ts'
import { pause } from './pause.ts'

const XML_CHUNK = 200_000
const CSV_CHUNK = 1_000_000
const JSON_CHUNK = 100_000
const CELLS_AT_ONCE = 50_000
/** Fewer than fit into a file of the greatest size, if they say no more than "{}". */
const MOST_RECORDS = 1_000_000
export const MOST_COLUMNS = 1000
/**
 * Compared in lower case. Where a document has several of them, its own order decides which is
 * tried first, not this one.
 */
const LIST_NAMES = ['products', 'product', 'items', 'item', 'entry', 'offers', 'offer', 'data', 'results']

export const brokenFeed = (reason: string) => new HttpError('broken_feed', reason, 422)
const tooLong = () => brokenFeed('The feed has more than a million entries.')
export const tooWide = () => brokenFeed('The feed has more than 1,000 columns.')

function parseWhole(text: string, reviver?: (key: string, value: unknown) => unknown): unknown {
  if (hasWiderObject(text, MOST_COLUMNS)) throw tooWide()
  try {
    // Too deep a nesting and a syntax error both end in the refusal below.
    if (!nestsTooDeep(text)) return JSON.parse(text, reviver)
  } catch {
    // Refused below.
  }
  throw brokenFeed('The feed is not valid JSON.')
}

/**
 * Parsed whole, a long text would hold everybody up. So the objects of its outermost lists are parsed one by one, and each
 * row of them leaves its number behind in what remains: `[{"":0}]`.
 */
async function parseJson(text: string): Promise<unknown> {
  // Each entry is a run of objects with nothing but commas between them.
  // {"items":[{"id":1},{"id":2}],"x":[{"id":3}]} leaves {"items":[{"":0}],"x":[{"":1}]} behind,
  // with two objects in run 0 and one in run 1.
  const rows: unknown[][] = []
  // Holds the brackets outside the objects that are cut out. Those within such an object are
  // counted by depth.
  const openBrackets: string[] = []
  let rest = ''
  let restFrom = 0
  let objectFrom = 0
  let depth = 0
  let pausedAt = 0
  for (let at = 0; at < text.length; at++) {
    if (at - pausedAt > JSON_CHUNK) {
      pausedAt = at
      await pause()
    }
    const sign = text[at]
    if (sign === '"') {
      // Skips the whole string, and after a backslash the next character too, so that an escaped
      // quote doesn't end it.
      for (at++; at < text.length && text[at] !== '"'; at++) if (text[at] === '\\') at++
    } else if (sign === '{' || sign === '[') {
      if (depth || (sign === '{' && openBrackets.at(-1) === '[')) {
        if (!depth++) objectFrom = at
      } else openBrackets.push(sign)
    } else if (sign === '}' || sign === ']') {
      if (!depth) openBrackets.pop()
      else if (!--depth) {
        const between = text.slice(restFrom, objectFrom)
        // Whatever else stands between two objects stays in the rest, where the last parse judges
        // it: [{"sku":"A"}{"sku":"B"}] leaves [{"":0}{"":1}], which is refused for its missing
        // comma.
        if (!rows.length || between.trim() !== ',') {
          rest += `${between}{"":${rows.length}}`
          rows.push([])
        }
        rows.at(-1)?.push(parseWhole(text.slice(objectFrom, at + 1)))
        restFrom = at + 1
      }
    }
  }
  // Puts the runs back in place of their numbers. The reviver doesn't walk through what it has put
  // in, so a record with an empty key of its own isn't taken for a number.
  return parseWhole(rest + text.slice(restFrom), (_, value) =>
    Array.isArray(value) ? value.flatMap((one) => (isRecord(one) ? rows[Number(one[''])] : [one])) : value,
  )
}

/** Reports have a title above the headers, and some templates explain their columns there. */
function fromHeaders(feed: string): { text: string; headerRow: number } {
  const beginning = feed.slice(0, CSV_CHUNK)
  const read = (preview: number) => Papa.parse<string[]>(beginning, { preview, fastMode: false })
  const firstRows = read(LINES_LOOKED_AT).data
  if (firstRows.some((cells) => cells.length > MOST_COLUMNS)) throw tooWide()
  const filledRows = firstRows.filter((cells) => cells.some((cell) => cell.trim()))
  const headers = filledRows[headerRowOf(filledRows)]
  // The filter keeps the same arrays, so indexOf finds the headers by identity and counts blank
  // rows too: below a title and an empty line, rowsAbove is 2 and headerRow 3.
  const rowsAbove = headers ? firstRows.indexOf(headers) : 0
  return { text: rowsAbove ? feed.slice(read(rowsAbove).meta.cursor) : feed, headerRow: rowsAbove + 1 }
}

interface CsvFeed extends Table {
  /** Whether the last row alone lacks cells, as in a feed whose server stopped amid it: "19" may be all that came of 1990. */
  endsShort: boolean
}

/** Reads one piece after the other, so that everybody else's requests needn't wait for the whole. */
function readCsv(feed: string): Promise<CsvFeed> {
  const { text, headerRow } = fromHeaders(feed)
  const rowNumbers: number[] = []
  const file: CsvFeed = { headers: [], rows: [], rowNumbers, endsShort: false }
  let shortRowCount = 0
  let rowNumber = headerRow
  let cursor = 0
  return new Promise((resolve, reject) => {
    Papa.parse(text, {
      header: true,
      chunkSize: CSV_CHUNK,
      chunk({ data, errors, meta }: Papa.ParseResult<Record<string, string>>, parser: Papa.Parser) {
        file.headers = meta.fields ?? file.headers
        for (const record of data) {
          // Counted before blank rows are skipped, so these leave a gap in the numbers.
          rowNumber++
          const cells = file.headers.map((name) => readProtectedText(record[name] ?? ''))
          if (!cells.some((cell) => cell.trim())) continue
          file.rows.push(cells)
          rowNumbers.push(rowNumber)
          // Papa leaves out the cells that a row lacks, while an empty cell is an empty text.
          const isShort = record[file.headers.at(-1) ?? ''] === undefined
          if (isShort) shortRowCount++
          // Set anew by each filled row, so the last one decides. If an earlier row was short as
          // well, short rows are this feed's habit and prove nothing.
          file.endsShort = isShort && shortRowCount === 1
        }
        if (errors.some(({ code }) => code === 'MissingQuotes'))
          reject(brokenFeed('The feed is not valid CSV: a quotation mark is never closed.'))
        else if (file.headers.length > MOST_COLUMNS) reject(tooWide())
        // It would be read anew with each further piece.
        else if (meta.cursor === cursor)
          reject(brokenFeed('The feed has a line of more than a million characters.'))
        else if (file.rows.length > MOST_RECORDS) reject(tooLong())
        else {
          cursor = meta.cursor
          parser.pause()
          return void pause()
            .then(() => parser.resume())
            .catch(reject)
        }
        parser.abort()
      },
      // A promise settles once, so a call after a refusal changes nothing.
      complete: () => resolve(file),
    })
  })
}

function completeFeed(file: Table): Table {
  try {
    return completeRows(file)
  } catch (error) {
    throw error instanceof TooManySizes ? brokenFeed(error.message) : error
  }
}

async function parseCsv(text: string, endsWithLine: boolean): Promise<Fields[]> {
  const file = await readCsv(text)
  // Without a line break at its end, the feed may have stopped within this row. It is marked
  // feed_is_cut if it alone lacks cells, else feed_may_be_cut.
  const openRow = endsWithLine ? undefined : file.rowNumbers?.at(-1)
  const openEnd = file.endsShort ? 'feed_is_cut' : 'feed_may_be_cut'
  const { headers, rows, rowNumbers } = completeFeed(file)
  // With 50 columns, that is a pause after every 1,000 records.
  const rowsAtOnce = Math.ceil(CELLS_AT_ONCE / headers.length)
  const records: Fields[] = []
  for (const [at, cells] of rows.entries()) {
    const record = Object.fromEntries(headers.map((header, column) => [header, cells[column]]))
    const feed_row = rowNumbers?.[at]
    records.push({ ...record, feed_row, ...(feed_row && feed_row === openRow && { [openEnd]: true }) })
    if (records.length % rowsAtOnce === 0) await pause()
  }
  return records
}

/** Elements become objects, repeated ones lists. The parser knows no entities but XML's own five, and opens no files. */
async function parseXml(text: string): Promise<unknown> {
  const element = (attributes = {}) => ({
    fields: new Map<string, unknown>(Object.entries(attributes)),
    text: '',
  })
  const root = element()
  const open = [root]
  const parser = new SaxesParser()
  const addText = (addition: string) => {
    const parent = open.at(-1) ?? root
    parent.text += addition
  }
  parser.on('text', addText)
  parser.on('cdata', addText)
  parser.on('error', ({ message }) => {
    throw brokenFeed(`The feed is not valid XML (${message.slice(0, 120)})`)
  })
  let attributeCount = 0
  parser.on('attribute', () => {
    // The count starts again at each opened tag, so the limit holds for one element, and is met
    // before its attributes are all read.
    if (++attributeCount > MOST_COLUMNS) throw tooWide()
  })
  parser.on('opentag', ({ attributes }) => {
    attributeCount = 0
    if (open.push(element(attributes)) > MAX_NESTING) throw brokenFeed('The feed is nested too deeply.')
  })
  parser.on('closetag', ({ name }) => {
    const element = open.pop() ?? root
    const { fields } = open.at(-1) ?? root
    // Text wins over attributes and children: <price currency="EUR">5</price> becomes "5", while
    // an element with neither text nor fields becomes an empty text.
    const value = element.text.trim() || (element.fields.size ? Object.fromEntries(element.fields) : '')
    const earlierValue = fields.get(name)
    if (Array.isArray(earlierValue)) earlierValue.push(value)
    else fields.set(name, earlierValue === undefined ? value : [earlierValue, value])
  })
  for (let at = 0; at < text.length; at += XML_CHUNK) {
    // The parser keeps its state between pieces, so a tag may be split across two.
    parser.write(text.slice(at, at + XML_CHUNK))
    await pause()
  }
  // Elements that are still open are reported here, as an error.
  parser.close()
  return Object.fromEntries(root.fields)
}

/** The list of products, wherever the document keeps it: `{products: []}`, `rss > channel > item` and the like. */
function findRecords(document: unknown): unknown[] {
  if (Array.isArray(document)) return document
  if (!isRecord(document)) return []
  const entries = Object.entries(document)
  // A document with one of these fields is itself a product, so its own lists aren't searched.
  if (entries.some(([name, value]) => /^(sku|g:id|variants)$/i.test(name) && value)) return [document]
  const namedLists = entries.filter(([name]) => LIST_NAMES.includes(name.toLowerCase()))
  for (const [name, value] of namedLists.length
    ? namedLists
    : entries.filter(([, value]) => isRecord(value))) {
    const records = findRecords(value)
    if (records.length) return records
    // A single product isn't in a list: {product: {title: "Tea"}} gives one record.
    if (/^(product|item|entry|offer)$/i.test(name)) return [value]
  }
  return []
}

/** The feed that a store publishes names its currency at the top, and not with each price. */
function currencyIn(document: unknown): unknown {
  const { catalog, store } = isRecord(document) ? document : {}
  return catalog ? currencyIn(catalog) : isRecord(store) ? store.currency : undefined
}

export async function parseFeed(text: string, format: string): Promise<unknown[]> {
  const content = text.trim()
  if (!content) return []
  // The line break at the end is looked for in the untrimmed text, since content has lost it.
  if (format === 'csv') return parseCsv(content, /[\r\n]\s*$/.test(text))
  const document = format.endsWith('xml') ? await parseXml(content) : await parseJson(content)
  const currency = currencyIn(document)
  const records = findRecords(document)
  if (records.length > MOST_RECORDS) throw tooLong()
  return currency
    ? records.map((one) => (isRecord(one) ? { ...one, feed_currency: currency } : one))
    : records
}
