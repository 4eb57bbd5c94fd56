import { inPlainDigits } from '@/ui/plain-digits'

/** Letters that have no accent to take off, but are typed without their stroke or dots. */
const PLAIN_LETTERS: Record<string, string> = {
  ı: 'i',
  ł: 'l',
  đ: 'd',
  ø: 'o',
  ة: 'ه',
  ى: 'ي',
  // Long and short vowels of Hindi and Bengali, which many write for one another: दीपक and दिपक.
  '\u0940': '\u093f',
  '\u0942': '\u0941',
  '\u0949': '\u093e',
  '\u09c0': '\u09bf',
  '\u09c2': '\u09c1',
  // The tone marks of Thai, as in โน้ต and โน๊ต.
  '\u0e47': '\u0e48',
  '\u0e49': '\u0e48',
  '\u0e4a': '\u0e48',
  '\u0e4b': '\u0e48',
}

/** With what Hebrew, Arabic, Hindi and Bengali leave out. Other marks are vowels and letters of their own. */
const ACCENTS = /[\u0300-\u036f\u0591-\u05c7\u064b-\u065f\u0670\u0901\u0902\u093c\u0981\u0982\u09bc]/g

const withoutAccents = (text: string) =>
  (/[^\0-\u036f]/.test(text) ? inPlainDigits(text) : text)
    // Old tills write ﾎﾞｰﾙﾍﾟﾝ, and input methods Ａ５.
    .replace(/[\uff01-\uffee]+/g, (wide) => wide.normalize('NFKC'))
    .normalize('NFD')
    .replace(ACCENTS, '')
    .replace(/(\p{L})['’׳]|([א-ת])["״”](?=[א-ת])/gu, '$1$2')
    // Phones turn inch marks into these.
    .replace(/[“”″]/g, '"')
    .toLowerCase()
    // A Greek S at the end of what was typed so far may be in the middle of a name.
    .replace(/ς/g, 'σ')

/** Text without case, accents and apostrophes, as searches compare it: "mens" finds what is men's. */
export const plainText = (text: string) =>
  withoutAccents(text).replace(
    /[ıłđøةىـ\u0940\u0942\u0949\u09c0\u09c2\u0e47\u0e49-\u0e4b]/g,
    (letter) => PLAIN_LETTERS[letter] ?? '',
  )

/** Whether letters that are found by a plain one are as they were typed: "kır" means Kırmızı, and no Kiraz. */
export function isAsTyped(name: string, search: string): boolean {
  if (!/[ıłđø\u0370-\uffff]/i.test(name + search)) return true
  const shown = name.replace(/\S+@\S+/g, '').normalize()
  // A capital I may be either letter.
  const text = `${withoutAccents(shown)}\n${withoutAccents(shown.replace(/I/g, 'ı'))}`
  const plain = plainText(shown)
  const words = withoutAccents(search).split(/\s+/)
  return words.every((word) => text.includes(word) || !plain.includes(plainText(word)))
}

const lettersOf = (text: string): readonly string[] => text.match(/[^\p{M}]\p{M}*/gu) ?? []

/**
 * Whether a name has the accents that were typed, or none in their place: "dừa" is a coconut and "dứa" a pineapple, while "limón" may
 * be a LIMON, and "étagère" an Etagère, as few keyboards have É.
 */
export function hasTypedAccents(name: string, search: string): boolean {
  const small = (text: string) =>
    text
      .replace(/İ/g, 'i')
      .replace(/’/g, "'")
      .toLowerCase()
      .normalize('NFD')
      .replace(/ς/g, 'σ')
      // A Vietnamese lock is a "khóa" or a "khoá".
      .replace(/([ou])([\u0300\u0301\u0303\u0309\u0323])([aey])/g, '$1$3$2')
  const accented = small(search)
    .split(/\s+/)
    .filter((word) => word.search(ACCENTS) >= 0)
  if (!accented.length) return false
  // Email addresses have no accents.
  const shown = name.replace(/\S+@\S+/g, '')
  const letters = lettersOf(`${small(shown)}\n${small(shown.replace(/I/g, 'ı'))}`)
  return accented.every((word) => {
    const typed = lettersOf(word).map((letter) => [letter, letter.replace(ACCENTS, '')])
    return letters.some((_, at) => typed.every((either, next) => either.includes(letters[at + next] ?? '')))
  })
}

/** Not those between two numbers, which are a range or the parts of a code. */
const withoutHyphens = (text: string) => text.replace(/(\p{L})-(?=[\p{L}\d])|(\d)-(?=\p{L})/gu, '$1$2')

/** "M3 x 10" is one size, and has nothing to do with other things of 10, nor 1 1/2" with those of 1/2". */
const withSizesJoined = (text: string) =>
  text.replace(/(\d) ?[x×] ?(?=\d)/g, '$1x').replace(/(\d) (?=\d\/\d)/g, '$1-')

/** A T-Shirt as "tshirt", a TN-2410 as "tn2410", 250 g as "250g" and trousers of 34 / 32 as "34/32". */
export const writtenTogether = (text: string) =>
  withSizesJoined(withoutHyphens(text))
    .replace(/(\d) \/ (?=\d)/g, '$1/')
    .replace(/(\d) (?=\p{L}{1,2}(?![\p{L}\p{N}]))/gu, '$1')

/** Splits a search into its words. */
export const searchWords = (search: string) => withSizesJoined(plainText(search)).split(/\s+/).filter(Boolean)

/** What a search is looked for in: "tshirt" finds a T-Shirt, too, and "24188" the article 24 188. */
export function searchedText(texts: readonly (string | null | undefined)[]): string {
  const text = plainText(texts.filter(Boolean).join('\n'))
  const joinedText = writtenTogether(text).replace(/(^\d|\d\d) (?=\d{3}(?![\p{L}\d]))/gmu, '$1')
  return text === joinedText ? text : `${text}\n${joinedText}`
}

/** The numbers of "22mm x 15mm, 3m", as " 22x15 3 ", and the ends of lines. */
function numbersIn(text: string): string {
  const sizes = text.replace(/(\d)(?: ?\p{L}{1,2}|["″”])? ?[x×] ?(?=\d)/gu, '$1x')
  return ` ${(sizes.match(/\d+(?:[-.,/x]\d+)*|\n/g) ?? []).join(' ')} `
}

/** "22x15" also stands in "22mm x 15mm", and "15 1/2" in 15mm x 1/2", but "4x3" not in "2x4 3m". */
export function holdsWord(text: string, word: string): boolean {
  if (text.includes(word)) return true
  // A code such as "TER-600x600" is no size.
  if (!/\d(x|-(?=\d\/))\d/.test(word) || /^\p{L}{3}|\p{L}-|-\p{L}/u.test(word)) return false
  const size = numbersIn(word.replace(/-(?=\d\/)/g, 'x')).trim()
  return new RegExp(` ${size.replace(/x/g, '[ x-]')} |[ x]${size}[ x]`).test(numbersIn(withSizesJoined(text)))
}

/** Whether the texts contain every typed word, in any order and regardless of case and accents. */
export function matchesSearch(texts: readonly (string | null | undefined)[], search: string): boolean {
  const words = searchWords(search)
  if (words.length === 0) return true
  const all = searchedText(texts)
  return words.every((word) => holdsWord(all, word))
}

/** The 2.5 of "2.5L" is one word, since "5l" means another tin. */
const wordsOf = (name: string): string[] =>
  name.match(/(?:\d+-)?\d+\/\d+|(?:\d[.,]\d|[\p{L}\p{M}\p{N}])+/gu) ?? []

/** Onions are called "onion" and boards of 5x60 "5", buttermilk isn't called "butter", nor 100m or 10.5 "10". */
function isCalled(part: string, word: string): boolean {
  const rest = part.slice(word.length - 1)
  const isNear = part.length < word.length + 3 && !/^\d[\d.,]/.test(rest)
  return part.startsWith(word) && (isNear || /^\dx\d/.test(rest))
}

/** The d' of "Huile d'olive" is a word of its own, as the O' of a name may be. */
const withElisionsParted = (text: string) => text.replace(/(^|[^\p{L}])(\p{L}|qu)['’](?=\p{L})/giu, '$1$2 ')

/** As in "12x Eraser", "Eraser 6-pack", "Pack of 3 Erasers" and "10er Radiergummi". */
export const isPack = (name: string) =>
  /\d[ -]?(x(?! ?\d)|pcs?|pk|packs?|er)(?![\p{L}\p{N}])|\d ?x ?\d+ ?([cm]?l|k?g)(?!\p{L})|(^|[^\p{L}])(pack|box|case) of \d/iu.test(
    name,
  )

const allNumbersIn = (text: string) => text.match(/\d+/g)?.join(' ') ?? ''

/** Trousers of 34 / 32 have the numbers of others of 32 / 34. */
export function hasNumbersInOrder(name: string, search: string): boolean {
  const numbers = allNumbersIn(search)
  return numbers.includes(' ') && ` ${allNumbersIn(name)} `.includes(` ${numbers} `)
}

/**
 * Puts first what is named most like the search, whole words before beginnings. Enter takes the first, and the L of "lena l red" is
 * a part of "Lena" in every size. Of equals, what is called so and little else but for a size comes first: "Latte" before "Decaf
 * Latte", and red onions before crisps with cheese and onion.
 */
export function wholeWordsFirst<T>(found: readonly T[], nameOf: (one: T) => string, search: string): T[] {
  // The inch mark is no part of the size.
  const words = searchWords(withoutHyphens(search)).map((word) => word.replace(/(\d)["″”]$/, '$1'))
  // The 50 of "sunscreen 50 ml" is no SPF 50.
  const sizes = writtenTogether(plainText(search))
    .split(/\s+/)
    .filter((word) => /^\d[\d.,]*\p{L}{1,2}$/u.test(word))
  return found
    .map((one) => {
      const name = withSizesJoined(plainText(withElisionsParted(nameOf(one))))
      const parts = wordsOf(name)
      const allParts = [
        ...parts,
        ...wordsOf(writtenTogether(name)),
        ...wordsOf(withSizesJoined(plainText(nameOf(one)))),
        // Tablets of 30/500 mg are called by the 30.
        ...(/^\D*(\d{2,})\/\d/.exec(name)?.slice(1) ?? []),
      ]
      const likenessTo = (word: string) => {
        if (words[1] && allParts.includes(word)) return 2
        if (allParts.some((part) => isCalled(part, word))) return 1.2
        // Shade 01 of a lipstick, and number 001 of a comic, are called 1 where no other is.
        if (allParts.some((part) => /^0+[1-9]/.test(part) && part.replace(/^0+/, '') === word)) return 1.1
        // The L of "latte l" isn't the one that "latte" begins with.
        const isOthers = (part: string) => words.some((other) => other !== word && isCalled(part, other))
        return Number(allParts.some((part) => part.startsWith(word) && !isOthers(part)))
      }
      const others = parts.filter(
        (part) =>
          !/\d|^(the|.{0,2})$/.test(part) &&
          !words.some((word) => isCalled(part, word) || word.endsWith(part)),
      )
      const isShort = (part: string) => part.length < 3 && !/\d/.test(part) && !words.includes(part)
      // "USB-C Cable" before "USB-A to USB-C Cable".
      const shortCount = wordsOf(writtenTogether(name)).filter(isShort).length
      const packCount = Number(isPack(name))
      const otherCount = others.length + packCount
      const ownLikeness = (otherCount === 0 ? 0.5 : -otherCount / 100) - (shortCount + packCount) / 1000
      const likeness = words.reduce((sum, word) => sum + likenessTo(word), ownLikeness)
      const isSize = sizes.length > 0 && sizes.every((size) => allParts.includes(size))
      const hasNumbers = hasNumbersInOrder(nameOf(one), search)
      const letters = (isAsTyped(nameOf(one), search) ? 10 : 0) + Number(hasTypedAccents(nameOf(one), search))
      // "Milk Chocolate" isn't Chocolate Milk.
      const isInOrder = words.length > 1 && ` ${parts.join(' ')} `.includes(` ${words.join(' ')} `)
      const details = (Number(isSize) + Number(hasNumbers)) / 10 + Number(isInOrder) / 200
      return { one, likeness: letters + likeness + details }
    })
    .sort((a, b) => b.likeness - a.likeness)
    .map(({ one }) => one)
}
