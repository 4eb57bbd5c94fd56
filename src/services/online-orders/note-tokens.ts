/**
 * Fills the placeholders of an order note. These keys decide which names count as tokens, and
 * their texts stand in for values that are missing or blank.
 */
const NOTE_TOKEN_DEFAULTS = {
  customer_name: 'there',
  order_number: 'your order',
  store_name: 'our store',
  items: 'your items',
}

type TokenName = keyof typeof NOTE_TOKEN_DEFAULTS
export type NoteTokenValues = Partial<Record<TokenName, string | null>>

export const NOTE_INSERT_TOKENS = [
  { token: '{{customer_name}}', label: "Customer's name" },
  { token: '{{order_number}}', label: 'Order number' },
  { token: '{{store_name}}', label: 'Your store name' },
]

/**
 * Own keys only, so that a word such as "constructor" isn't taken for a token.
 */
const isTokenName = (name: string): name is TokenName => Object.hasOwn(NOTE_TOKEN_DEFAULTS, name)

export function fillOrderNoteTemplate(template: string, values: NoteTokenValues): string {
  // A blank customer name turns "Hi {{ customer_name }}" into "Hi there", while an unknown token
  // stays as it was typed.
  return template.replace(/\{\{\s*(\w+)\s*\}\}/g, (token, name: string) =>
    isTokenName(name) ? values[name]?.trim() || NOTE_TOKEN_DEFAULTS[name] : token,
  )
}

/**
 * Adds a space only after a visible character, so empty text and text that ends in a space or line
 * break get none.
 */
export const appendToken = (text: string, token: string) =>
  /\S$/.test(text) ? `${text} ${token}` : text + token
