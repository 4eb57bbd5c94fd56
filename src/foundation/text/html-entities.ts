/**
 * Replaces HTML character references by their characters: names through a map built once from two
 * compact lists, numbers by their code point. The text is passed over once, so "&amp;lt;" becomes
 * "&lt;" and is not decoded further.
 */
const LATIN =
  'nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml yacute thorn yuml'
/**
 * Each entry is a name followed directly by its one character.
 */
const OTHERS =
  'amp& lt< gt> quot" apos\' OElig\u0152 oelig\u0153 ndash\u2013 mdash\u2014 lsquo\u2018 rsquo\u2019 sbquo\u201a ldquo\u201c rdquo\u201d bdquo\u201e bull\u2022 hellip\u2026 euro\u20ac trade\u2122'

/**
 * A name's place in `LATIN` plus 160 is its code point, as 2 gives 162 for "cent", so the order
 * must stay. The later "nbsp" entry wins.
 */
const NAMED = new Map([
  ...LATIN.split(' ').map((name, at) => [name, String.fromCodePoint(160 + at)] as const),
  ...OTHERS.split(' ').map((one) => [one.slice(0, -1), one.slice(-1)] as const),
  ['nbsp', ' '] as const,
])

/** Puts characters in the place of their references, such as "&eacute;" and "&#233;". Unknown ones stay. */
export const decodeEntities = (text: string): string =>
  text.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|(\w{2,8}));/gi, (reference, decimal, hex, name) => {
    // The pattern ignores case but the map does not: "Eacute" and "eacute" differ.
    if (name) return NAMED.get(name) ?? reference
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16)
    // Neither a control character nor half a surrogate pair, which the database refuses.
    return code < 32 || code > 0x10ffff || (code >= 0xd800 && code < 0xe000) ? '' : String.fromCodePoint(code)
  })
