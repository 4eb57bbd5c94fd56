/*
 * Feeds raw bytes to the decoder and compares the text. The first table leaves the browser's
 * language as it is, so the bytes have to tell the encoding; the second fakes a language, which
 * decides between code pages that give the same bytes different letters.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { decodeText } from './decode-text.ts'

afterEach(() => vi.restoreAllMocks())

/**
 * Latin-1 turns each character of the string into the byte of the same number. The copy into a new
 * array matters: a Node.js Buffer may be a view of a larger shared pool, and its `buffer` would
 * then hold foreign bytes.
 */
const decoded = (bytes: string) => decodeText(Uint8Array.from(Buffer.from(bytes, 'latin1')).buffer)

// The same words recur in different bytes: ü is `fc` in Windows, `9f` on a Mac and `81` in DOS.
test.each([
  ['Windows', 'Fr\xfcchtetee S\xfc\xdfe H\xf6lle; \x80 4,20', 'Früchtetee Süße Hölle; € 4,20'],
  ['Windows', 'Ch\xe2teau d\x92Or\xe9e \x96 12\xb0', 'Château d’Orée – 12°'],
  [
    'Windows',
    'Kid\x92s mug\xa0set; \xa3 5; Lego\x99; \x93Harbour\x94; Tea\x85pot',
    'Kid’s mug\u00a0set; £ 5; Lego™; “Harbour”; Tea…pot',
  ],
  ['Windows', 'Ros\xe9; K\xf8benhavn; Du\x9aan', 'Rosé; København; Dušan'],
  ['Mac', 'Fr\x9fchtetee S\x9f\xa7e H\x9alle; \xdb 4,20', 'Früchtetee Süße Hölle; € 4,20'],
  ['Mac', 'Ch\x89teau d\xd5Or\x8ee; cr\x8fme; \xa3 5', 'Château d’Orée; crème; £ 5'],
  ['DOS', 'Fr\x81chtetee S\x81\xe1e H\x94lle; \xd5 4,20', 'Früchtetee Süße Hölle; € 4,20'],
  ['DOS', "Ch\x83teau d'Or\x82e; cr\x8ame; 12\xf8", "Château d'Orée; crème; 12°"],
  ['Polish Windows', 'Zab\xf3jczy \xbf\xf3\xb3ty ser; \x9fr\xf3d\xb3o', 'Zabójczy żółty ser; źródło'],
  ['Polish Windows', '\xa3\xd3DKA; S\xa3OMKA', 'ŁÓDKA; SŁOMKA'],
  ['Russian Windows', '\xcc\xee\xeb\xee\xea\xee; \xd1\xfb\xf0', 'Молоко; Сыр'],
  ['Greek Windows', '\xd6\xdd\xf4\xe1; \xd4\xf5\xf1\xdf', 'Φέτα; Τυρί'],
  ['Hebrew Windows', '\xee\xe7\xe1\xf8\xfa 80 \xe3\xf3', 'מחברת 80 דף'],
  ['UTF-8', 'Fr\xc3\xbcchtetee', 'Früchtetee'],
])('%s: %j is %j', (_, bytes, text) => {
  expect(decoded(bytes)).toBe(text)
})

// In English no accents are listed for the language, so the letters alone decide: õ beside á makes
// "Erős Pista; Pálinka" Hungarian, while one û beside a single ú leaves "Brûlée; Cancún" Western
// European.
test.each([
  ['hu', 'Er\xf5s Pista; F\xfbszer; \xc1r', 'Erős Pista; Fűszer; Ár'],
  ['hu', 'Cr\xe8me br\xfbl\xe9e; P\xe2t\xe9; Go\xfbt', 'Crème brûlée; Pâté; Goût'],
  ['hr', '\xc8aj; \xd0umbir; \x8ae\xe6er', 'Čaj; Đumbir; Šećer'],
  ['en', '\xc8aj; \xd0umbir; \x8ae\xe6er; Ro\x9ea; Ros\xe9', 'Čaj; Đumbir; Šećer; Roža; Rosé'],
  ['en', 'Er\xf5s Pista; P\xe1linka', 'Erős Pista; Pálinka'],
  ['pl', '12 mm\xb2; \xd3k', '12 mm²; Ók'],
  ['cs', 'Caff\xe8; T\xe8; Tiramis\xf9', 'Caffè; Tè; Tiramisù'],
  ['en', 'Br\xfbl\xe9e; Canc\xfan', 'Brûlée; Cancún'],
  ['lt', 'K\xf8d; \xc6g; Br\xf8d', 'Kød; Æg; Brød'],
  ['pl', '\xa3 5; Caf\xe9', '£ 5; Café'],
  ['lt', 'S\xfbris; De\xf0ra; \xde\xe0sis', 'Sūris; Dešra; Žąsis'],
])('in a browser in %s, %j is %j', (language, bytes, text) => {
  // Taken before the spy replaces it, since the mock would otherwise call itself without end.
  const { resolvedOptions } = Intl.NumberFormat.prototype
  vi.spyOn(Intl.NumberFormat.prototype, 'resolvedOptions').mockImplementation(function (
    this: Intl.NumberFormat,
  ) {
    // Only the locale changes. The real method needs the formatter as `this`, hence `call`.
    return { ...resolvedOptions.call(this), locale: language }
  })
  expect(decoded(bytes)).toBe(text)
})
