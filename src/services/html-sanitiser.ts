import DOMPurify, { type Config } from 'dompurify'
import { escapeHtml } from '@/foundation/text/html'

const SANITIZE_INLINE_TAGS = ['b', 'strong', 'i', 'em', 'u', 'a', 'mark', 'code', 'br', 'span']
const SANITIZE_BLOCK_TAGS = [
  ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'ul', 'ol', 'li', 'blockquote', 'hr'],
  ...['table', 'thead', 'tbody', 'tr', 'th', 'td', 'figure', 'figcaption', 'img'],
]
const SANITIZE_ALLOWED_TAGS = [...SANITIZE_INLINE_TAGS, ...SANITIZE_BLOCK_TAGS]
const SANITIZE_ALLOWED_ATTRIBUTES = new Map([
  ['a', ['href', 'title']],
  ['img', ['src', 'alt']],
  ['th', ['colspan', 'rowspan']],
  ['td', ['colspan', 'rowspan']],
])
const URL_ATTRIBUTES = ['href', 'src']
const EMPTY_TAGS = ['br', 'hr', 'img']
const SAFE_SCHEMES = ['http', 'https', 'mailto', 'tel']

const PURIFY: Config & { RETURN_DOM_FRAGMENT: true } = {
  ALLOWED_TAGS: [...SANITIZE_ALLOWED_TAGS, '#text'],
  ALLOWED_ATTR: [...SANITIZE_ALLOWED_ATTRIBUTES.values()].flat(),
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  // A forbidden element's content is kept as text, even a script's code.
  FORBID_CONTENTS: [],
  FORCE_BODY: true,
  RETURN_DOM_FRAGMENT: true,
}

/** The text of a piece of HTML, on one line. */
export function stripHtmlTags(text: string): string {
  return text
    .replace(/<[^>]*>/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}

const character = (digits: string, base: number) => {
  const code = Number.parseInt(digits, base)
  return code <= 0x10ffff ? String.fromCodePoint(code) : ''
}

/** Brings to light what an address hides behind character references and blanks. */
function decodeHtmlEntities(text: string): string {
  return (
    text
      .replace(/&#x([\da-f]+);?/gi, (_, digits) => character(digits, 16))
      .replace(/&#(\d+);?/g, (_, digits) => character(digits, 10))
      .replace(/&tab;/gi, '\t')
      .replace(/&newline;/gi, '\n')
      .replace(/&colon;/gi, ':')
      .replace(/&amp;/gi, '&')
      // biome-ignore lint/suspicious/noControlCharactersInRegex: browsers skip them inside a scheme.
      .replace(/[\u0000-\u0020]/g, '')
  )
}

/** Whether a URL is safe in a link or image: one without a scheme, or with a harmless one. */
export function isSafeUrl(url: string): boolean {
  const scheme = decodeHtmlEntities(url).match(/^([a-z][a-z\d+.-]*):/i)?.[1]
  return scheme === undefined || SAFE_SCHEMES.includes(scheme.toLowerCase())
}

function write(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return escapeHtml(node.textContent ?? '')
  const content = Array.from(node.childNodes, write).join('')
  if (!(node instanceof Element)) return content
  const tag = node.tagName.toLowerCase()
  if (!SANITIZE_ALLOWED_TAGS.includes(tag)) return content
  const attributes = (SANITIZE_ALLOWED_ATTRIBUTES.get(tag) ?? []).flatMap((name) => {
    const value = node.getAttribute(name)
    if (value === null || (URL_ATTRIBUTES.includes(name) && !isSafeUrl(value))) return []
    return ` ${name}="${escapeHtml(value)}"`
  })
  if (tag === 'a') attributes.push(' rel="noopener noreferrer"')
  const start = `<${tag}${attributes.join('')}>`
  return EMPTY_TAGS.includes(tag) ? start : `${start}${content}</${tag}>`
}

/** Formatting, structure, safe links and pictures of any HTML; of everything else the text alone. */
export function sanitizeHtml(value: unknown): string {
  if (typeof value !== 'string' || !value) return ''
  if (!DOMPurify.isSupported) return escapeHtml(stripHtmlTags(value))
  const safe = DOMPurify.sanitize(value, PURIFY)
  return safe ? write(safe).trim() : ''
}
