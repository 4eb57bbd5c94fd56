import type { Caller } from './database/database.ts'
import { HttpError } from './edge-function.ts'
import { holdInMemory } from './limits/held-memory.ts'

export type Fields = Record<string, unknown>

/** Far more than any record or filter has, and far less than the embedded database has stack for. */
export const MAX_NESTING = 100

/** Five times what names every product of a large catalogue. Reading a body takes as long as it has values. */
const MAX_VALUES = 100_000
/** Each is a row or a line that something is done with; a batch of 100 products has up to 50 for each. */
const MAX_OBJECTS = 5000

/** The size limit of a body whose sender is a visitor, or not known yet. */
const VISITOR_BYTES = 256 * 1024
/** A batch of 100 products, each with 40 KB of text. */
const SIGNED_IN_BYTES = 4 * 1024 * 1024
const WITH_FILES_BYTES = 32 * 1024 * 1024

export const bodyLimitOf = ({ role }: Caller, takesFiles = false) =>
  role === 'anon' ? VISITOR_BYTES : takesFiles ? WITH_FILES_BYTES : SIGNED_IN_BYTES

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A field that should be a text; a number counts as its digits, anything else as empty. */
export const asText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

/** Whether the arrays and objects of a JSON text are nested too deeply. */
export function nestsTooDeep(text: string): boolean {
  let depth = 0
  let quoted = false
  for (let at = 0; at < text.length && depth <= MAX_NESTING; at++) {
    const sign = text[at]
    if (sign === '"') quoted = !quoted
    else if (quoted) at += sign === '\\' ? 1 : 0
    else if (sign === '[' || sign === '{') depth++
    else if (sign === ']' || sign === '}') depth--
  }
  return depth > MAX_NESTING
}

/** Whether an object of a JSON text has more than so many names: millions take the parser seconds. */
export function hasWiderObject(text: string, most: number): boolean {
  const widths = [0]
  let quoted = false
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]
    if (sign === '"') quoted = !quoted
    else if (quoted) at += sign === '\\' ? 1 : 0
    else if (sign === '{') widths.push(0)
    else if (sign === '}') widths.pop()
    else if (sign === ':') {
      const width = (widths.pop() ?? 0) + 1
      if (width > most) return true
      widths.push(width)
    }
  }
  return false
}

/** PostgreSQL writes numbers out in full: the 8 bytes of `1e131071` become 128 KB. */
export function hasHugeNumber(text: string): boolean {
  let quoted = false
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]
    if (sign === '"') quoted = !quoted
    else if (quoted) at += sign === '\\' ? 1 : 0
    else if ((sign === 'e' || sign === 'E') && /^[+-]?\d{3}/.test(text.slice(at + 1, at + 5))) return true
  }
  return false
}

/** Whether a JSON text lists so much that working on it would keep other requests waiting. */
export function listsTooMuch(text: string): boolean {
  let values = 0
  let objects = 0
  let quoted = false
  for (let at = 0; at < text.length && values <= MAX_VALUES && objects <= MAX_OBJECTS; at++) {
    const sign = text[at]
    if (sign === '"') quoted = !quoted
    else if (quoted) at += sign === '\\' ? 1 : 0
    else if (sign === ',') values++
    else if (sign === '{') objects++
  }
  return values > MAX_VALUES || objects > MAX_OBJECTS
}

/** The JSON object that a request has sent, or a refusal. */
export function parseJsonObject(text: string): Fields {
  try {
    const body: unknown = JSON.parse(text)
    if (isRecord(body) && !nestsTooDeep(text) && !hasHugeNumber(text)) return body
  } catch {
    // Refused below, like any other text that is no object.
  }
  throw new HttpError('bad_json', 'The request needs a JSON object')
}

/** All that a request has sent, which has to fit into memory. */
export async function readBody(
  request: Request,
  maxBytes: number,
): Promise<ArrayBuffer | Buffer<ArrayBuffer>> {
  const tooLarge = () => new HttpError('too_large', 'The request is larger than allowed', 413)
  const announcedSize = request.headers.get('content-length')
  if (Number(announcedSize) > maxBytes) throw tooLarge()
  // From the start: a sender may take hours to finish it.
  holdInMemory(Number(announcedSize ?? (request.body ? maxBytes : 0)))
  if (announcedSize || !request.body) return request.arrayBuffer()
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of request.body) {
    size += part.length
    if (size > maxBytes) throw tooLarge()
    parts.push(part)
  }
  return Buffer.concat(parts)
}

export const readBodyText = async (request: Request, maxBytes: number): Promise<string> =>
  new TextDecoder().decode(await readBody(request, maxBytes))

export const readJsonBody = async (request: Request, maxBytes = VISITOR_BYTES) =>
  parseJsonObject(await readBodyText(request, maxBytes))
