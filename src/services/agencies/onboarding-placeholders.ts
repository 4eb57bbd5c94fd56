const PLACEHOLDER = /\{\{\s*(\w+)\s*\}\}/g

/** Every email may use these, after the names that its trigger supplies. */
export const ONBOARDING_LINK_PLACEHOLDERS = ['app_link', 'assistant_link']

/** The names in a text that aren't allowed: in lower case, each once. */
export function unknownPlaceholders(text: string, allowedNames: string[]): string[] {
  const names = Array.from(text.matchAll(PLACEHOLDER), ([, name = '']) => name.toLowerCase())
  return [...new Set(names)].filter((name) => !allowedNames.includes(name))
}

/** A name without a value becomes empty text. */
export const fillPlaceholders = (text: string, values: Map<string, string | null>) =>
  text.replace(PLACEHOLDER, (_, name: string) => values.get(name.toLowerCase()) ?? '')
