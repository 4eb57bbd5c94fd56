/*
 * Converts between the block editor's JSON documents and HTML. `blocksToHtml` sends each block to
 * a writer chosen by its type, and `htmlToBlocks` goes the other way, with a separate path for
 * plain text. `editableBlocks` keeps the block form but prepares the texts inside for the editor.
 * Stored input may have any shape, so records and lists are checked before use, and markup goes
 * through the sanitiser before it is written, parsed or edited.
 */
import type { Json } from '@/foundation/backend/database'
import { isRecord } from '@/foundation/runtime/is-record'
import { escapeHtml } from '@/foundation/text/html'
import { sanitizeHtml, stripHtmlTags } from '@/services/html-sanitiser'

type JsonRecord = { [key: string]: Json | undefined }

// Types, not interfaces: only those pass as JSON.
export type DocumentBlock = {
  id?: string
  type: string
  data: JsonRecord
  tunes?: JsonRecord
}

/** A text as the block editor saves it. */
export type BlockDocument = {
  time?: number
  blocks: DocumentBlock[]
  version?: string
}

/**
 * Anything but an array counts as empty, so a malformed list yields no items instead of an error.
 */
export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])

/**
 * Proves only that `blocks` is an array. Its entries may still be null or of another shape, so
 * users of it filter them.
 */
export function isBlockDocument(value: unknown): value is BlockDocument {
  return isRecord(value) && Array.isArray(value.blocks)
}

/**
 * Without the check for null, an empty table cell would read "null". Numbers become text, so 0
 * stays visible.
 */
const clean = (value: unknown) => sanitizeHtml(value === null || value === undefined ? '' : String(value))
const element = (tag: string, content: string) => `<${tag}>${content}</${tag}>`
/**
 * Leaves out an element without content, where `element` writes it regardless. Table rows and
 * cells use `element`, to keep their places.
 */
const filled = (tag: string, content: string) => (content ? element(tag, content) : '')

/**
 * Text such as "3" is accepted. Zero, a missing level and anything that isn't a number become 2;
 * the rest is held between 1 and 4.
 */
function headingLevel(level: unknown): number {
  return Math.min(Math.max(Number(level) || 2, 1), 4)
}

const WRITERS = new Map<string, (data: Record<string, unknown>) => string>([
  ['header', ({ text, level }) => filled(`h${headingLevel(level)}`, clean(text))],
  ['paragraph', ({ text }) => filled('p', clean(text))],
  [
    'list',
    ({ style, items }) =>
      filled(
        style === 'ordered' ? 'ol' : 'ul',
        listOf(items)
          .map((item) => filled('li', clean(isRecord(item) ? item.content : item)))
          .join(''),
      ),
  ],
  [
    'quote',
    ({ text, caption }) => {
      // A caption without a quote is dropped, because the empty paragraph is returned as the
      // result.
      const paragraph = filled('p', clean(text))
      return paragraph && element('blockquote', paragraph + filled('figcaption', clean(caption)))
    },
  ],
  ['delimiter', () => '<hr>'],
  [
    'table',
    ({ content, withHeadings }) =>
      filled(
        'table',
        filled(
          'tbody',
          listOf(content)
            .map((cells, row) => {
              // Only the first row can hold headings, and only if the flag is exactly `true`.
              const tag = row === 0 && withHeadings === true ? 'th' : 'td'
              return element(
                'tr',
                listOf(cells)
                  .map((cell) => element(tag, clean(cell)))
                  .join(''),
              )
            })
            .join(''),
        ),
      ),
  ],
])

/** The document as shoppers see it; kinds of blocks that it doesn't know are left out. */
export function blocksToHtml(document: unknown): string {
  if (!isBlockDocument(document)) return ''
  return listOf(document.blocks)
    .filter(isRecord)
    .map(({ type, data }) => WRITERS.get(String(type))?.(isRecord(data) ? data : {}) ?? '')
    .filter(Boolean)
    .join('\n')
}

const paragraph = (text: string): DocumentBlock[] => (text ? [{ type: 'paragraph', data: { text } }] : [])
const inner = (node: Element) => node.innerHTML.trim()

/**
 * Turns one top-level node into at most one block. Elements without a case of their own become a
 * paragraph of their inner markup.
 */
function blocksOf(node: Node): DocumentBlock[] {
  // `textContent` has its entities decoded, so it is escaped again before it serves as markup.
  if (node.nodeType === Node.TEXT_NODE) return paragraph(escapeHtml(node.textContent ?? '').trim())
  if (!(node instanceof Element)) return []
  const tag = node.tagName.toLowerCase()
  const level = tag.match(/^h([1-6])$/)?.[1]
  if (level) return [{ type: 'header', data: { text: inner(node), level: Math.min(Number(level), 4) } }]
  if (tag === 'ul' || tag === 'ol') {
    // Takes direct children only; a nested list stays as markup inside its item's text.
    const items = [...node.children].filter((child) => child.tagName === 'LI').map(inner)
    const style = tag === 'ol' ? 'ordered' : 'unordered'
    const texts = items.filter(Boolean)
    return texts.length > 0 ? [{ type: 'list', data: { style, items: texts } }] : []
  }
  if (tag === 'blockquote') return [{ type: 'quote', data: { text: inner(node), caption: '' } }]
  if (tag === 'hr') return [{ type: 'delimiter', data: {} }]
  if (tag === 'table') {
    const content = [...node.querySelectorAll('tr')].map((row) =>
      [...row.querySelectorAll('th, td')].map(inner),
    )
    const withHeadings = node.querySelector('th') !== null
    return content.length > 0 ? [{ type: 'table', data: { withHeadings, content } }] : []
  }
  return paragraph(inner(node))
}

/** Sanitising has escaped a stored text already, also one without tags. */
const escapeOnce = (text: string) => escapeHtml(text).replace(/&amp;(amp|lt|gt|quot);/g, '&$1;')

/** Makes a document of a stored description, be it HTML or plain text. */
export function htmlToBlocks(text: unknown): BlockDocument {
  if (typeof text !== 'string' || !text) return { blocks: [] }
  // A tag needs a letter right after "<" and a ">" later on, so "four < 5" is still plain text.
  if (!/<[a-z][\s\S]*>/i.test(text)) {
    const pieces = text.split(/\n{2,}/).map((piece) => piece.trim())
    // Blank lines part paragraphs and single line breaks become `<br>`: "a\nb\n\nc" gives two
    // paragraphs, the first being "a<br>b".
    return { blocks: pieces.flatMap((piece) => paragraph(escapeOnce(piece).replaceAll('\n', '<br>'))) }
  }
  // Outside a browser there may be no parser; the text then becomes a single paragraph without its
  // formatting.
  if (typeof DOMParser === 'undefined') return { blocks: paragraph(escapeHtml(stripHtmlTags(text))) }
  const { body } = new DOMParser().parseFromString(sanitizeHtml(text), 'text/html')
  return { blocks: [...body.childNodes].flatMap(blocksOf) }
}

/** The editor drops emphasis under any other name, and knows its highlights by their classes. */
const EDITOR_TAGS = new Map([
  ['<strong>', '<b>'],
  ['</strong>', '</b>'],
  ['<em>', '<i>'],
  ['</em>', '</i>'],
  ['<mark>', '<mark class="cdx-marker">'],
  ['<code>', '<code class="inline-code">'],
])

/**
 * Walks through nested lists and records and rewrites each string on the way. The pattern matches
 * only tags without attributes, so a highlight that already has a class is left alone.
 */
function editable(value: Json | undefined): Json | undefined {
  if (typeof value === 'string')
    return sanitizeHtml(value).replace(/<\/?\w+>/g, (tag) => EDITOR_TAGS.get(tag) ?? tag)
  // JSON has no undefined inside an array, so null takes its place.
  if (Array.isArray(value)) return value.map((one) => editable(one) ?? null)
  return typeof value === 'object' && value !== null ? editableRecord(value) : value
}

const editableRecord = (record: JsonRecord): JsonRecord =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, editable(value)]))

/** The editor puts a document's texts into the page as they are, and anyone who may edit it can have stored them. */
export function editableBlocks({ blocks }: BlockDocument): DocumentBlock[] {
  // Entries that aren't records are dropped, and a block without data gets an empty record. Other
  // fields, such as `id` and `tunes`, are copied as they are.
  return blocks
    .filter((block) => isRecord(block))
    .map((block) => ({ ...block, data: editableRecord(block.data ?? {}) }))
}
