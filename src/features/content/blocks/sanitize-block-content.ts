/*
 * Sanitises the HTML fields of a post document and leaves its structure as it was. The document,
 * its blocks and nested list items are copied on the way down, so the caller's object is not
 * changed.
 */
import type { Json } from '@/foundation/backend/database'
import { isRecord } from '@/foundation/runtime/is-record'
import { sanitizeHtml } from '@/services/html-sanitiser'

type Value = Json | undefined

const cleanText = (value: Json): Json => (typeof value === 'string' ? sanitizeHtml(value) : value)

/**
 * Calls itself for nested lists, to any depth. A spread of false adds nothing, so absent fields
 * stay absent.
 */
function cleanItem(item: Json): Json {
  if (!isRecord(item)) return cleanText(item)
  return {
    ...item,
    ...(typeof item.content === 'string' && { content: sanitizeHtml(item.content) }),
    ...(Array.isArray(item.items) && { items: item.items.map(cleanItem) }),
  }
}

function cleanBlock(block: Json): Json {
  if (!isRecord(block) || !isRecord(block.data)) return block
  const data = { ...block.data }
  // A title is treated as HTML in warnings alone; in other blocks it stays as stored.
  for (const field of ['text', 'message', 'caption', ...(block.type === 'warning' ? ['title'] : [])]) {
    if (typeof data[field] === 'string') data[field] = sanitizeHtml(data[field])
  }
  if (Array.isArray(data.items)) data.items = data.items.map(cleanItem)
  // Table content is rows of cells, and a row that is no list passes through untouched.
  if (Array.isArray(data.content))
    data.content = data.content.map((row) => (Array.isArray(row) ? row.map(cleanText) : row))
  return { ...block, data }
}

/** A post's document with the HTML of every block sanitised. What is no document comes back unchanged. */
export function sanitizeBlockContent(content: Value): Value {
  if (!isRecord(content) || !Array.isArray(content.blocks)) return content
  return { ...content, blocks: content.blocks.map(cleanBlock) }
}
