/** What a spreadsheet would run as a formula. Protected texts match too, so that reading takes off just what writing put on. */
const RUNS = /^'*(?:[=+@\t\r]|-(?!$|(?:\d+(?:\.\d+)?|\.\d+)$))/

/** Escapes a cell against spreadsheet formula injection. */
export function protectFromSpreadsheet(text: string): string {
  return RUNS.test(text) ? `'${text}` : text
}

/** Unescapes such a cell, and one that other programs write as ="0045" to keep its zeros. */
export function readProtectedText(cell: string): string {
  const [, quotedText] = /^="([^"]*)"$/.exec(cell) ?? []
  if (quotedText !== undefined) return quotedText
  return cell.startsWith("'") && RUNS.test(cell) ? cell.slice(1) : cell
}

/** With what spreadsheets write for TRUE in the languages of Europe. */
const YES = new Set(
  'true 1 yes y visible wahr vrai verdadero vero verdadeiro waar prawda sant sann sand tosi pravda igaz doğru истина'.split(
    ' ',
  ),
)

export const isYes = (text: string): boolean => YES.has(text.trim().toLowerCase())

/** In English, German, French, Spanish, Portuguese and Italian. */
const FORMULA_ERROR =
  /^#(N\/[AD]|NV|¡?DIV\/0!|¡?(REF|VALUE|NUM|NULL|ERROR|BEZUG|WERT|ZAHL|VALEUR|NOMBRE|VALOR|VALORE|RIF)!|¿?(NAME|NOM|NOME|NOMBRE)\?)$/

/** What a spreadsheet saves for a formula that found nothing, as where a price list lacks some of the goods. */
export const isFormulaError = (cell: string): boolean => FORMULA_ERROR.test(cell.trim())
