import anyAscii from 'any-ascii'

function toPrintable(character: string): string {
  if (character === '\n' || (character >= ' ' && character <= '~')) return character
  if (/\s/u.test(character)) return ' '
  if (/[\p{Cc}\p{Cf}\p{Script=Inherited}]/u.test(character)) return ''
  // Accents are gone by now; the marks of the scripts of India and its neighbours are their vowels.
  if (/\p{M}/u.test(character)) return anyAscii(character)
  return (!/\p{Emoji_Presentation}/u.test(character) && anyAscii(character)) || '?'
}

/** The text in the characters that every printer has in every code page: nothing in it can act as a command. */
export const toPrinterText = (text: string) => Array.from(text.normalize('NFC'), toPrintable).join('')

/** The same in one line, for rows whose columns are counted. */
export const toPrinterLine = (text: string) => toPrinterText(text).replace(/\s+/g, ' ').trim()
