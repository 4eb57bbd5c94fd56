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
  vi: 'windows-1258',
  zh: 'gb18030',
}

function browserLanguage(): string {
  const [language = ''] = new Intl.NumberFormat().resolvedOptions().locale.split('-')
  return language
}

/** A text in the code page of the browser's language, if that has one and the text is valid in it. */
function decodeLocalText(buffer: ArrayBuffer): string | undefined {
  const codePage = CODE_PAGES[browserLanguage()]
  try {
    return codePage && new TextDecoder(codePage, { fatal: true }).decode(buffer)
  } catch {
    return undefined
  }
}

/** Which alphabet a text is in that was read as Western European. */
function codePageOf(text: string): string {
  const accents = text.match(/[À-ÿ]/g)?.length ?? 0
  const words = text.match(/[À-ÿ]{3,}/g) ?? []
  if (words.join('').length > accents / 2) {
    // Hebrew has no capitals, which would be these.
    if (!/[À-ÖÙ-ßûüÿ]|(?<![à-ú])[×Ø]|[êíïóõ][à-ú]/.test(text)) return 'windows-1255'
    // What is ά to ί in most Greek words would be a Cyrillic capital amid small letters.
    const greekWords = words.filter((word) => /[à-ÿ][Ü-ß]|[À-ß][Ü-ß][à-ÿ]/.test(word))
    return greekWords.length > words.length / 10 ? 'windows-1253' : 'windows-1251'
  }
  const isPolish = /[³¹]\p{Ll}|\p{Ll}[¿¾]\p{Ll}|[œŒ][æÆ]|\p{Lu}£\p{Lu}/u.test(text)
  const isCzech = text.includes('ø') && text.includes('ì')
  return isPolish || isCzech ? 'windows-1250' : 'windows-1252'
}

const WINDOWS_CHARACTERS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/** Node.js reads Windows files as Latin-1, which has control characters in place of quotes and the euro sign. */
const decodeWindowsText = (buffer: ArrayBuffer) =>
  new TextDecoder('windows-1252')
    .decode(buffer)
    .replace(/[\x80-\x9f]/g, (control) => WINDOWS_CHARACTERS.charAt(control.charCodeAt(0) - 0x80))

/** The upper half of the encoding in which old tills write, and spreadsheets their "CSV (MS-DOS)". */
const DOS_CHARACTERS =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈ€ÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0'

function decodeDosText(buffer: ArrayBuffer): string {
  const bytes = new Uint8Array(buffer)
  // Windows has a character for each byte too.
  return new TextDecoder('windows-1252')
    .decode(buffer)
    .replace(/[^\0-\x7f]/g, (_, at: number) => DOS_CHARACTERS.charAt((bytes[at] ?? 0) - 128))
}

/** What Western European words have inside, blanks and apostrophes among it. */
const INSIDE_WORDS = /(?<=\p{Ll})[àáâãäåæçèéêëíîïñóôõöøùúûüßœšž’–—…•™\u00a0](?=\p{Ll})/gu

const SAMPLE_BYTES = 250_000

/** How to read a Western European text: so that the most accents are inside its words. */
function westernDecoder(buffer: ArrayBuffer): (buffer: ArrayBuffer) => string {
  const decoders = [
    decodeWindowsText,
    (file: ArrayBuffer) => new TextDecoder('macintosh').decode(file),
    decodeDosText,
  ]
  const firstAccent = new Uint8Array(buffer).findIndex((byte) => byte > 127)
  const sample = buffer.slice(Math.max(firstAccent - 1, 0), firstAccent + SAMPLE_BYTES)
  const counts = decoders.map((decode) => decode(sample).match(INSIDE_WORDS)?.length ?? 0)
  return decoders[counts.indexOf(Math.max(...counts))] ?? decodeWindowsText
}

/** The accents of languages whose code page shares some with the Western European one, so that only words tell. */
const ACCENTS: Record<string, [codePage: string, letters: string]> = {
  bs: ['windows-1250', 'čćđšž'],
  cs: ['windows-1250', 'áčďéěíňóřšťúůýž'],
  et: ['windows-1257', 'äõöüšž'],
  hr: ['windows-1250', 'čćđšž'],
  hu: ['windows-1250', 'áéíóöőúüű'],
  lt: ['windows-1257', 'ąčęėįšųūž'],
  lv: ['windows-1257', 'āčēģīķļņšūž'],
  pl: ['windows-1250', 'ąćęłńóśźż'],
  ro: ['windows-1250', 'ăâîşţ'],
  sk: ['windows-1250', 'áäčďéíĺľňóôŕšťúýž'],
  sl: ['windows-1250', 'čšž'],
  sr: ['windows-1250', 'čćđšž'],
}

/** These are the same in both code pages, as in "Müsli" and "Rosé", so they speak for neither. */
const SHARED = /[áâäçéëíîóôöúüýß]/gi

/**
 * Whether a text that was read as Western European has the letters of Hungarian or of Croatian and its neighbours: õ and û beside á
 * and ó, or è, æ and ð beside š and ž.
 */
function isCentralEuropean(text: string): boolean {
  const letters =
    text
      .match(/[À-ÖØ-öø-ÿŠŽšž]/g)
      ?.join('')
      .toLowerCase() ?? ''
  const [long = 0, short = 0] = [/[áíóú]/g, /û/g].map((some) => letters.match(some)?.length ?? 0)
  // A candle of Brûlée beside one of Cancún is no Hungarian.
  const isHungarian = /õ(?!e)/i.test(text) ? long : short && long > 3 * short
  if (isHungarian && !/[^áéíóöúüõû]/.test(letters)) return true
  const telling = letters.replace(SHARED, '')
  const count = (of: RegExp) => telling.match(of)?.length ?? 0
  return (
    count(/[èæð]/g) > 2 && count(/[šž]/g) >= telling.length / 5 && count(/[èæðšž]/g) >= telling.length * 0.9
  )
}

/** Texts of these languages alone: their è and ù would be a Czech č and ů, their ø a Lithuanian ų. */
function isItalianOrNordic(text: string): boolean {
  const letters = Array.from(new Set(text.match(/[À-ÿŠŽšž]/g))).join('')
  return /^([àèéìòù]*|[åæøäöéü]*)$/i.test(letters)
}

/** A text in which nearly all accents are those of a language, as its spreadsheets save it. */
function decodeTextIn(language: string, buffer: ArrayBuffer, share: number): string | undefined {
  const [codePage, letters] = ACCENTS[language] ?? []
  if (!codePage || !letters) return undefined
  const text = new TextDecoder(codePage).decode(buffer)
  const words = text.toLowerCase().match(/\p{L}{2,}/gu) ?? []
  const accents = words.join('').match(/[^a-z]/g) ?? []
  const own = accents.filter((letter) => letters.includes(letter))
  const others = accents.filter((letter) => !letters.includes(letter) && letter.search(SHARED) < 0)
  const isIn = own.length >= (own.length + others.length) * share && own.length >= accents.length / 3
  // A lone č may be the è of Caffè, and these marks the ² and other signs of Western Europe.
  const telling = (some: Iterable<string>) => new Set(Array.from(some).join('').replace(SHARED, '')).size
  const isTold = telling(own) >= Math.min(telling(letters) / 2, 2) && !/[ˇ˘˛˝]/.test(text)
  return isIn && isTold ? text : undefined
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
    const text = decodeWindowsText(buffer)
    const codePage = codePageOf(text)
    if (codePage !== 'windows-1252') return new TextDecoder(codePage).decode(buffer)
    const decode = westernDecoder(buffer)
    if (decode !== decodeWindowsText) return decode(buffer)
    const ownText = isItalianOrNordic(text) ? undefined : decodeTextIn(browserLanguage(), buffer, 0.9)
    return ownText ?? (isCentralEuropean(text) ? new TextDecoder('windows-1250').decode(buffer) : text)
  }
}
