/** Spreadsheets save "Unicode text" as UTF-16, not always with a byte-order mark. */
function utf16In([first, second]: Uint8Array): string | undefined {
  if ((first === 0xff && second === 0xfe) || (first && second === 0)) return 'utf-16le'
  if ((first === 0xfe && second === 0xff) || (first === 0 && second)) return 'utf-16be'
  return undefined
}

/** What spreadsheets save in these languages, where it isn't UTF-8. */
const CODE_PAGES: Record<string, string> = {
  ar: 'windows-1256',
  el: 'windows-1253',
  he: 'windows-1255',
  ja: 'shift_jis',
  ko: 'euc-kr',
  th: 'windows-874',
  tr: 'windows-1254',
  zh: 'gb18030',
}

/** A text in the code page of the browser's language, if that has one and the text is valid in it. */
function decodeLocalText(buffer: ArrayBuffer): string | undefined {
  const [language = ''] = new Intl.NumberFormat().resolvedOptions().locale.split('-')
  const codePage = CODE_PAGES[language]
  try {
    return codePage && new TextDecoder(codePage, { fatal: true }).decode(buffer)
  } catch {
    return undefined
  }
}

/** Which alphabet a text is in that was read as Western European. */
function codePageOf(text: string): string {
  const accents = text.match(/[À-ÿ]/g)?.length ?? 0
  const inRows = text.match(/[À-ÿ]{3,}/g)?.join('').length ?? 0
  if (inRows > accents / 2) return 'windows-1251'
  const isPolish = /[³¹]\p{Ll}|\p{Ll}[¿¾]\p{Ll}/u.test(text)
  const isCzech = text.includes('ø') && text.includes('ì')
  return isPolish || isCzech ? 'windows-1250' : 'windows-1252'
}

/** A file's text, in any of the encodings that spreadsheets and shop systems save. */
export function decodeText(buffer: ArrayBuffer): string {
  const utf16 = utf16In(new Uint8Array(buffer.slice(0, 2)))
  if (utf16) return new TextDecoder(utf16).decode(buffer)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(buffer)
  } catch {
    // Accents in an old Windows encoding are no valid UTF-8.
    const localText = decodeLocalText(buffer)
    if (localText) return localText
    const text = new TextDecoder('windows-1252').decode(buffer)
    const codePage = codePageOf(text)
    return codePage === 'windows-1252' ? text : new TextDecoder(codePage).decode(buffer)
  }
}
