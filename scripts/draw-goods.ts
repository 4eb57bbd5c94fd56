// Draws a picture for each of the demo shops' goods. Run it after changing them: npx tsx scripts/draw-goods.ts
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { type Good, readGoods } from '../backend/demo/goods.ts'

/**
 * The project root is worked out from this script's own location, so the command may be run from
 * any working directory.
 */
const root = join(import.meta.dirname, '..')
/**
 * The main loop's output folder. It is deleted and made again on each run, so nothing drawn by
 * hand can be kept in it.
 */
const folder = join(root, 'backend/demo/goods/pictures')

/**
 * Blends two colours channel by channel: a share of 0 gives `from`, a share of 1 gives `to`. Both
 * must be six hex digits without a leading #, and so is the result, which lets calls be nested.
 * For example, mix('204060', 'ffffff', 0.25) works out 87.75, 111.75 and 135.75, rounds them to
 * 88, 112 and 136, and returns '587088'. A share outside 0 to 1 can push a channel below 0 or past
 * 255 and spoil the six-digit form.
 */
function mix(from: string, to: string, share: number): string {
  // Reads the two hex digits at the given offset as a number from 0 to 255. A leading # would
  // shift the pairs and turn the first into NaN.
  const part = (hex: string, at: number) => Number.parseInt(hex.slice(at, at + 2), 16)
  // The offsets are where red, green and blue start. Rounding has to come before toString(16),
  // which would otherwise write hex fractions, and the padding keeps a value such as 9 as '09' so
  // the digits stay aligned.
  return [0, 2, 4]
    .map((at) => Math.round(part(from, at) * (1 - share) + part(to, at) * share))
    .map((value) => value.toString(16).padStart(2, '0'))
    .join('')
}
/**
 * Takes a bare colour but returns one with its #, ready for an SVG attribute. The result therefore
 * can't go back into `mix`, `light` or `dark`; to shade twice, call `mix` first.
 */
const light = (colour: string, share = 0.25) => `#${mix(colour, 'ffffff', share)}`
/**
 * Blends towards a near-black instead of scaling the channels down, so even a strong shade keeps a
 * slight cool tint. As with `light`, the # is added here.
 */
const dark = (colour: string, share = 0.2) => `#${mix(colour, '101418', share)}`
/**
 * Uses the green channel alone as the measure, from 0 to 255. Mixing a colour with itself changes
 * nothing, so '3c7a50' comes back as it was and its middle pair, 7a, gives 122.
 */
const brightness = (colour: string) => Number.parseInt(mix(colour, colour, 0).slice(2, 4), 16)
/**
 * Picks dark ink for pale backgrounds and white for the rest. The comparison is strict: a green
 * value of 8c (140) still gets white, 8d gets the dark ink. Pass the colour that lies directly
 * behind the text, which differs between drawings.
 */
const inkOn = (colour: string) => (brightness(colour) > 140 ? '#2b2420' : '#ffffff')

/** Lines of at most the given length, balanced by whole words. */
function wrap(text: string, length: number): string[] {
  // Filled greedily: the last entry is the line still being built, and a word that doesn't fit
  // starts a new one. Empty text gives one empty line, not an empty list.
  const lines: string[] = []
  for (const word of text.split(' ')) {
    const last = lines.at(-1)
    // The joining space counts towards the limit. With a length of 10, 'Dark Roast Beans' becomes
    // 'Dark Roast', exactly 10 characters, and 'Beans'. A single word longer than the limit is
    // never cut; it gets a line to itself and may stick out of its label.
    if (last !== undefined && `${last} ${word}`.length <= length) lines[lines.length - 1] = `${last} ${word}`
    else lines.push(word)
  }
  // Callers rely on the number of lines to centre the block, so an extra empty entry here would
  // push the text upwards.
  return lines
}

/**
 * Writes a good's name as a block of text centred on x, y, whatever number of lines it wraps to.
 * The length is in characters, not pixels, so each drawing chooses size and length together to
 * suit the width of its label.
 */
function words(good: Good, x: number, y: number, size: number, length: number, colour: string): string {
  // Drops a closing 'Syrup' or 'Drink' to save room on the label: 'Ginger Syrup' becomes 'Ginger'.
  // The pattern needs a space before the word and the end of the name after it, so 'Syrup Set'
  // stays whole.
  const lines = wrap(good.name.replace(/ (Syrup|Drink)$/, ''), length)
  // Lines sit 1.15 times the font size apart, spread evenly around y. At size 20, two lines land
  // 11.5 above and 11.5 below it, and one line lands on y itself. The ampersand is escaped because
  // a bare one is not valid XML and the image would fail to decode; doing so after wrapping keeps
  // the longer entity out of the character count.
  return lines
    .map(
      (line, n) =>
        `<text x="${x}" y="${y + (n - (lines.length - 1) / 2) * size * 1.15}" font-size="${size}" fill="${colour}" text-anchor="middle" dominant-baseline="middle">${line.replace('&', '&amp;')}</text>`,
    )
    .join('')
}

/** Hills under a sun: the mark on the shops' own labels. */
const hills = (x: number, y: number, colour: string) =>
  `<g fill="${colour}"><circle cx="${x + 13}" cy="${y - 17}" r="7"/><path d="M${x - 32} ${y}q16-24 32-4q14-16 32 4z"/></g>`

/**
 * A drawing returns SVG shapes for a 400 by 400 canvas, without the outer svg element. Both
 * colours arrive without their #, so a drawing has to write it itself or go through `light` or
 * `dark`. It may also use the gradients 'body' and 'lid', which `draw` defines from the main
 * colour.
 */
type Draw = (good: Good, main: string, accent: string) => string

/**
 * Two white wisps rising from y 92 to y 34 around the middle of the canvas, shared by the mug and
 * the cup, whose rims lie lower down.
 */
const steam = `<path d="M186 92q-12-16 0-30t0-28M214 92q-12-16 0-30t0-28" fill="none" stroke="#fff" stroke-width="6" stroke-linecap="round" opacity=".7"/>`

/**
 * Looked up by a good's picture kind. SVG paints in document order, so within an entry later
 * shapes cover earlier ones: handles and spouts tend to come before the body that hides their
 * joints, labels after it. Goods that stand on the ground end near y 324, where `draw` has put the
 * shadow. The keys are plain strings, so the compiler won't catch a kind with no entry; `draw`
 * checks for that.
 */
const DRAWINGS: Record<string, Draw> = {
  // The side folds are drawn before the label so that it covers their middle. The hills take the
  // main colour and the name takes ink chosen against the accent, since both lie on the accent
  // label.
  bag: (good, main, accent) => `
    <path d="M128 74h144l10 236q1 14-13 14H131q-14 0-13-14z" fill="url(#body)"/>
    <path d="M128 74h144l1.500 24H126.500z" fill="${dark(main, 0.3)}"/>
    <path d="M128 98l18 226M272 98l-18 226" stroke="${dark(main, 0.35)}" stroke-width="1.500" opacity=".5"/>
    <circle cx="200" cy="122" r="7" fill="${dark(main, 0.35)}"/><circle cx="200" cy="122" r="3" fill="${light(main, 0.2)}"/>
    <rect x="144" y="150" width="112" height="132" rx="4" fill="#${accent}"/>
    ${hills(200, 196, `#${main}`)}${words(good, 200, 236, 17, 11, inkOn(accent))}`,
  pouch: (good, main, accent) => `
    <path d="M122 104h156l8 204q0 16-16 16H130q-16 0-16-16z" fill="url(#body)"/>
    <path d="M122 104h156l1 20H121z" fill="${dark(main, 0.25)}"/>
    <circle cx="200" cy="220" r="66" fill="#${accent}"/>${words(good, 200, 220, 18, 10, inkOn(accent))}`,
  // The 22 beans are scattered by remainders instead of random numbers, so the picture comes out
  // the same on each run. Bean 4 gets x 134 + 148 % 132 = 150, y 112 + 52 % 17 = 113 and a turn of
  // 124 degrees. As 37 and 132 share no factor, no two beans have the same x. Beans whose number
  // divides by three are lighter. The name lies on a main-coloured tag in fixed white, so the
  // accent isn't needed.
  sack: (good, main) => `
    <path d="M120 120q-16 90-6 184q2 20 22 20h128q20 0 22-20q10-94-6-184q-80 22-160 0z" fill="#d8c39a"/>
    <path d="M120 120q80-26 160 0q-80 24-160 0z" fill="#b99f6f"/>
    ${Array.from({ length: 22 }, (_, n) => `<ellipse cx="${134 + ((n * 37) % 132)}" cy="${112 + ((n * 13) % 17)}" rx="9" ry="6" transform="rotate(${n * 31} ${134 + ((n * 37) % 132)} ${112 + ((n * 13) % 17)})" fill="${n % 3 ? `#${main}` : light(main, 0.25)}"/>`).join('')}
    <g stroke="#c4ab7c" stroke-width="1" opacity=".7">${Array.from({ length: 12 }, (_, n) => `<path d="M112 ${150 + n * 14}h176"/>`).join('')}</g>
    <rect x="142" y="176" width="116" height="104" rx="3" fill="#${main}"/>${words(good, 200, 228, 18, 10, '#ffffff')}`,
  // The one drawing that uses the 'lid' gradient, a darker version of the body's. The thin strip
  // under the lid is its shadow, and the leaf is cut from the main colour on the accent band.
  tin: (good, main, accent) => `
    <rect x="128" y="112" width="144" height="212" rx="10" fill="url(#body)"/>
    <rect x="122" y="88" width="156" height="44" rx="10" fill="url(#lid)"/>
    <rect x="122" y="126" width="156" height="4" fill="${dark(main, 0.5)}" opacity=".35"/>
    <path d="M128 166h144v112H128z" fill="#${accent}"/>
    <path d="M200 182c-12 6-18 16-18 26c10 0 18-8 18-26zm0 0c12 6 18 16 18 26c-10 0-18-8-18-26z" fill="#${main}"/>
    ${words(good, 200, 246, 17, 14, inkOn(accent))}`,
  // The name is centred on x 190, not 200, because the front face runs from 126 to 254 and the
  // side panel takes up the rest. It lies on the main colour, so its ink is chosen against that
  // and not against the accent.
  carton: (good, main, accent) => `
    <path d="M126 110h128v214H126z" fill="#${main}"/><path d="M254 110l30-14v210l-30 18z" fill="${dark(main, 0.25)}"/>
    <path d="M126 110l30-14h128l-30 14z" fill="${light(main, 0.35)}"/>
    <path d="M126 240q32-22 64 0t64 0v84H126z" fill="#${accent}"/>
    ${words(good, 190, 172, 20, 10, inkOn(main))}`,
  // The main colour is not used directly: it reaches the glass through the 'body' gradient. The
  // same holds for the other drawings that name this parameter _main.
  jar: (good, _main, accent) => `
    <path d="M138 122h124q18 14 18 40v134q0 28-28 28H148q-28 0-28-28V162q0-26 18-40z" fill="url(#body)"/>
    <rect x="136" y="90" width="128" height="36" rx="7" fill="#3b3a38"/><path d="M144 98h112" stroke="#fff" stroke-width="2" opacity=".3"/>
    <path d="M134 172v118" stroke="#fff" stroke-width="7" stroke-linecap="round" opacity=".35"/>
    <rect x="146" y="180" width="108" height="92" rx="5" fill="#${accent}"/>${words(good, 200, 226, 19, 10, inkOn(accent))}`,
  // The white highlight runs from y 190 to y 298 and is painted before the label, which hides it
  // between 200 and 288. What remains above and below makes the label look wrapped around the
  // glass.
  bottle: (good, _main, accent) => `
    <path d="M176 92h48v34q34 18 34 58v122q0 18-18 18h-80q-18 0-18-18V184q0-40 34-58z" fill="url(#body)"/>
    <rect x="174" y="60" width="52" height="36" rx="6" fill="#2c2a29"/>
    <path d="M156 190v108" stroke="#fff" stroke-width="6" stroke-linecap="round" opacity=".35"/>
    <path d="M142 200h116v88H142z" fill="#${accent}"/>${words(good, 200, 244, 18, 10, inkOn(accent))}`,
  can: (good, _main, accent) => `
    <path d="M146 96l10-18h88l10 18v212l-10 16h-88l-10-16z" fill="url(#body)"/>
    <path d="M156 78h88l4 8h-96zM146 308h108l-10 16h-88z" fill="#c9ced2"/>
    <path d="M146 150q54 34 108 0v112q-54 34-108 0z" fill="#${accent}"/>${words(good, 200, 216, 19, 9, inkOn(accent))}`,
  // Everything is inside one tilted group, the name included, so the coordinates can be written as
  // if the bar stood upright. The torn foil edge is 12 steps of 12, which is exactly the wrapper's
  // width of 144; changing one means changing the other.
  bar: (good, _main, accent) => `
    <g transform="rotate(-9 200 210)"><rect x="128" y="84" width="144" height="240" rx="6" fill="url(#body)"/>
    <path d="M128 84h144v40H128z" fill="#d9b56c"/><path d="M128 124l12-9 12 9 12-9 12 9 12-9 12 9 12-9 12 9 12-9 12 9 12-9 12 9z" fill="#d9b56c"/>
    <rect x="146" y="164" width="108" height="116" rx="54" fill="#${accent}"/>${words(good, 200, 222, 19, 9, inkOn(accent))}</g>`,
  // The pages are painted first and show as a thin edge beside and below the cover. The name is
  // centred on 203, the middle of the cover to the right of the spine (140 to 266), and uses the
  // accent itself as ink.
  book: (good, main, accent) => `
    <path d="M132 84h132q8 0 8 8v224q0 8-8 8H132z" fill="#f5f1e6"/><path d="M124 78h134q8 0 8 8v228q0 8-8 8H124z" fill="#${main}"/>
    <path d="M124 78h16v244h-16z" fill="${dark(main, 0.25)}"/>
    <circle cx="204" cy="244" r="40" fill="#${accent}"/><path d="M180 240h44q0 26-22 26t-22-26zm44 4q14-2 12 8t-16 8" fill="none" stroke="#${main}" stroke-width="5"/>
    ${words(good, 203, 138, 24, 9, `#${accent}`)}`,
  gift: (_good, main, accent) => `
    <rect x="110" y="158" width="180" height="166" rx="6" fill="url(#body)"/><rect x="100" y="126" width="200" height="44" rx="6" fill="${light(main, 0.12)}"/>
    <path d="M186 126h28v198h-28z" fill="#${accent}"/>
    <path d="M200 126c-14-46-66-50-62-20c2 16 34 20 62 20zm0 0c14-46 66-50 62-20c-2 16-34 20-62 20z" fill="none" stroke="#${accent}" stroke-width="13" stroke-linejoin="round"/>`,
  // The bird is drawn for the exact name 'Crane Mug'; other mugs, or that one after a rename, get
  // a plain accent band.
  mug: (good, main, accent) => `
    ${steam}<path d="M268 176q56-8 54 44t-64 48" fill="none" stroke="${dark(main, 0.12)}" stroke-width="20" stroke-linecap="round"/>
    <path d="M112 136h164v132q0 56-56 56h-52q-56 0-56-56z" fill="url(#body)"/>
    <ellipse cx="194" cy="136" rx="82" ry="17" fill="${light(main, 0.35)}"/><ellipse cx="194" cy="138" rx="72" ry="12" fill="#4a2a1b"/>
    ${good.name === 'Crane Mug' ? `<path d="M196 196q-26 6-22 40q4 26 30 24q22-4 14-34q-6-14-4-34q2-12 14-12m-40 80l-6 24m24-24l4 24" fill="none" stroke="#${accent}" stroke-width="6" stroke-linecap="round"/>` : `<path d="M112 226h164v16H112z" fill="#${accent}" opacity=".55"/>`}`,
  // The drink takes the accent colour when its green channel is below 120, and otherwise a fixed
  // coffee brown, so a pale accent doesn't end up as a pale drink.
  cup: (_good, main, accent) => `
    ${steam}<ellipse cx="200" cy="304" rx="118" ry="20" fill="${dark(main, 0.14)}"/><ellipse cx="200" cy="298" rx="118" ry="20" fill="${light(main, 0.2)}"/>
    <path d="M266 198q46-4 40 34t-58 32" fill="none" stroke="${dark(main, 0.12)}" stroke-width="14"/>
    <path d="M126 172h148q2 76-40 112q-8 8-20 8h-28q-12 0-20-8q-42-36-40-112z" fill="url(#body)"/>
    <ellipse cx="200" cy="172" rx="74" ry="15" fill="${light(main, 0.4)}"/><ellipse cx="200" cy="174" rx="64" ry="11" fill="#${brightness(accent) < 120 ? accent : '5a3422'}"/><path d="M176 174q24-12 48 0q-24 10-48 0z" fill="#e9c9a0"/>`,
  bowl: (_good, main, accent) => `
    <path d="M100 172h200q0 92-62 132q-8 20-20 20h-36q-12 0-20-20q-62-40-62-132z" fill="url(#body)"/>
    <ellipse cx="200" cy="172" rx="100" ry="24" fill="${light(main, 0.35)}"/><ellipse cx="200" cy="176" rx="88" ry="18" fill="#8fae5d"/>
    <path d="M112 226q88 26 176 0" stroke="#${accent}" stroke-width="5" fill="none" opacity=".7"/>`,
  // The glass is the main colour at three quarters opacity, so the background shows through. The
  // drink is painted on top of it and the pale layer over the drink's upper 34 units.
  glass: (_good, main, accent) => `
    <path d="M128 108h144l-16 202q-1 14-16 14h-80q-15 0-16-14z" fill="#${main}" opacity=".75"/>
    <path d="M140 160h120l-10 126q-1 16-16 16h-68q-15 0-16-16z" fill="#${accent}"/><path d="M140 160h120l-3 34H143z" fill="#f0dcc0"/>
    <path d="M142 118l12 176" stroke="#fff" stroke-width="7" stroke-linecap="round" opacity=".7"/><path d="M128 108h144" stroke="#fff" stroke-width="4" opacity=".8"/>`,
  tumbler: (_good, main, accent) => `
    <path d="M140 122h120l-16 190q-1 12-13 12h-62q-12 0-13-12z" fill="url(#body)"/>
    <path d="M132 98q0-12 12-12h112q12 0 12 12v28H132z" fill="${dark(main, 0.45)}"/><rect x="186" y="74" width="44" height="14" rx="5" fill="${dark(main, 0.55)}"/>
    <path d="M146 194h108l-4 56H150z" fill="#${accent}"/>`,
  thermos: (_good, _main, accent) => `
    <path d="M150 138q0-18 18-18h64q18 0 18 18v168q0 18-18 18h-64q-18 0-18-18z" fill="url(#body)"/>
    <path d="M162 64h76q8 0 8 8v50h-92V72q0-8 8-8z" fill="#${accent}"/><path d="M154 106h92" stroke="#000" opacity=".15" stroke-width="3"/>
    <path d="M166 142v160" stroke="#fff" stroke-width="7" stroke-linecap="round" opacity=".25"/>`,
  teapot: (_good, main, accent) => `
    <path d="M284 188q58-4 54 46t-66 50" fill="none" stroke="${dark(main, 0.15)}" stroke-width="17" stroke-linecap="round"/>
    <path d="M128 220q-36 4-50-52l-20 2q6 92 84 108z" fill="${dark(main, 0.08)}"/>
    <path d="M198 148q104 0 104 96t-72 80h-64q-72 0-72-80t104-96z" fill="url(#body)"/>
    <path d="M136 160q62-34 124 0q-62 20-124 0z" fill="${light(main, 0.25)}"/><circle cx="198" cy="132" r="13" fill="#${accent}"/>
    <path d="M122 232q8-46 44-58" stroke="#fff" stroke-width="8" fill="none" stroke-linecap="round" opacity=".35"/>`,
  kettle: (_good, main, accent) => `
    <path d="M128 268q-46-10-46-80t-34-84l10-12q50 12 52 86t34 56z" fill="${dark(main, 0.12)}"/>
    <path d="M140 166h132l24 140q2 18-16 18H132q-18 0-16-18z" fill="url(#body)"/>
    <ellipse cx="206" cy="166" rx="66" ry="12" fill="${light(main, 0.25)}"/><rect x="190" y="140" width="32" height="20" rx="8" fill="#${accent}"/>
    <path d="M262 176q80-46 78 38q-2 52-34 76" fill="none" stroke="#${accent}" stroke-width="17" stroke-linecap="round"/>`,
  dripper: (_good, main, accent) => `
    <path d="M150 226h100l12 78q2 20-18 20h-88q-20 0-18-20z" fill="#d8e8ea" opacity=".9"/><path d="M142 270h116l5 34q2 20-18 20h-90q-20 0-18-20z" fill="#5a3422"/>
    <path d="M106 118h188l-66 98h-56z" fill="url(#body)"/><ellipse cx="200" cy="118" rx="94" ry="17" fill="${light(main, 0.3)}"/><ellipse cx="200" cy="120" rx="80" ry="12" fill="#4a2a1b"/>
    <g stroke="#${accent}" stroke-width="3" opacity=".7"><path d="M148 144l34 66M252 144l-34 66M200 146v64"/></g>
    <rect x="136" y="212" width="128" height="13" rx="6" fill="${dark(main, 0.14)}"/>
    <path d="M286 138q36-4 30 22t-48 22" fill="none" stroke="${dark(main, 0.12)}" stroke-width="12"/>`,
  server: (_good, main, accent) => `
    <path d="M268 160q64 0 58 66t-50 54" fill="none" stroke="#${accent}" stroke-width="14" stroke-linecap="round"/>
    <path d="M146 112h108l-6 40q52 32 52 92q0 80-66 80h-68q-66 0-66-80q0-60 52-92z" fill="#${main}" opacity=".85"/>
    <path d="M104 234h192q2 82-62 82h-68q-64 0-62-82z" fill="#5a3422"/><path d="M140 100h120v16H140z" fill="#${accent}"/>
    <path d="M124 222q6-34 36-56" stroke="#fff" stroke-width="8" fill="none" stroke-linecap="round" opacity=".7"/>`,
  hourglass: (_good, main, accent) => `
    <path d="M122 70h156l-58 118q78 46 74 108q-2 28-30 28H136q-28 0-30-28q-4-62 74-108z" fill="#${main}"/>
    <path d="M112 268h176q8 48-24 48H136q-32 0-24-48z" fill="#5a3422"/><path d="M142 84h116l-44 92h-28z" fill="#f7f2e6"/>
    <path d="M170 164h60l10 26-10 26h-60l-10-26z" fill="#${accent}"/><circle cx="200" cy="190" r="5" fill="#f4ead8"/>`,
  // Four sheets are stacked from back to front, each 7 further right and 8 higher than the one
  // before, in alternating shades so the edges can be told apart. A name beginning with 'Steel'
  // adds 60 holes in six rows of ten: hole 23 is in row 2, column 3, at x 193, y 186.
  filters: (good, main, accent) => `
    ${[0, 1, 2, 3].map((n) => `<path d="M${96 + n * 7} ${132 - n * 8}h${196}l-62 178q-3 10-14 10h-44q-11 0-14-10z" fill="${n % 2 ? `#${main}` : light(main, 0.3)}" stroke="#${accent}" stroke-width="1.500"/>`).join('')}
    <path d="M148 150l36 150M278 146l-40 154M212 138v172" stroke="#${accent}" stroke-width="2" opacity=".6"/>
    <path d="M150 226h92l-9 28h-74z" fill="#${accent}"/>
    ${good.name.startsWith('Steel') ? `<g fill="#${accent}" opacity=".5">${Array.from({ length: 60 }, (_, n) => `<circle cx="${160 + (n % 10) * 11}" cy="${146 + Math.floor(n / 10) * 20}" r="2"/>`).join('')}</g>` : ''}`,
  // The rod reaches down to y 134 and the lid is painted over its lower end, so the plunger seems
  // to pass through. The glass is the accent here, and the main colour goes to the frame, knob and
  // handle.
  press: (_good, main, accent) => `
    <path d="M270 158q60-4 56 62t-56 60" fill="none" stroke="#${main}" stroke-width="17" stroke-linecap="round"/>
    <path d="M196 50h8v84h-8z" fill="#aeb6bb"/><circle cx="200" cy="50" r="13" fill="#${main}"/>
    <rect x="122" y="138" width="156" height="186" rx="12" fill="#${accent}"/><path d="M122 194h156v118q0 12-12 12H134q-12 0-12-12z" fill="#5a3422"/>
    <path d="M118 118q82-30 164 0v22H118z" fill="url(#body)"/><path d="M118 180h164v10H118zM118 284h164v10H118z" fill="#${main}"/>
    <path d="M138 150v156" stroke="#fff" stroke-width="7" stroke-linecap="round" opacity=".4"/>`,
  // Both chambers use the 'body' gradient. It is measured against the shape it fills, so each
  // chamber gets the full sweep from light to dark.
  moka: (_good, main, accent) => `
    <path d="M258 120q66-6 60 36l-10 62" fill="none" stroke="#${accent}" stroke-width="20" stroke-linecap="round"/>
    <path d="M146 204h108l24 104q4 16-14 16H136q-18 0-14-16z" fill="url(#body)"/><path d="M150 92h104l-8 102h-92z" fill="url(#body)"/>
    <path d="M150 92l-28 18 34 26z" fill="${dark(main, 0.1)}"/><path d="M148 92q52-34 108 0z" fill="${light(main, 0.25)}"/><circle cx="202" cy="66" r="9" fill="#${accent}"/>
    <rect x="140" y="192" width="120" height="16" rx="5" fill="${dark(main, 0.25)}"/>
    <path d="M178 98l-4 92M224 98l4 92M176 212l-16 108M226 212l14 108" stroke="${dark(main, 0.25)}" stroke-width="2" opacity=".6"/>`,
  grinder: (_good, main, accent) => `
    <path d="M138 70h124l-18 66h-88z" fill="#dfe8ea"/><path d="M144 92h112l-12 44h-88z" fill="#6b432b"/><rect x="132" y="60" width="136" height="14" rx="7" fill="${dark(main, 0.3)}"/>
    <rect x="142" y="136" width="116" height="156" rx="10" fill="url(#body)"/><circle cx="200" cy="178" r="20" fill="#${accent}"/><path d="M200 178v-16" stroke="${dark(main, 0.4)}" stroke-width="4"/>
    <path d="M172 224h56l-8 22h-40z" fill="${dark(main, 0.35)}"/><rect x="118" y="292" width="164" height="32" rx="9" fill="${dark(main, 0.15)}"/>`,
  mill: (_good, main, accent) => `
    <path d="M204 88l92-18" stroke="#9aa3a9" stroke-width="11" stroke-linecap="round"/><circle cx="300" cy="60" r="17" fill="#${accent}"/>
    <rect x="156" y="98" width="88" height="126" rx="10" fill="url(#body)"/><rect x="150" y="86" width="100" height="20" rx="8" fill="${dark(main, 0.25)}"/>
    <rect x="156" y="222" width="88" height="102" rx="12" fill="#${accent}"/><path d="M156 222h88v10h-88z" fill="#000" opacity=".18"/>
    <path d="M172 116v92" stroke="#fff" stroke-width="6" stroke-linecap="round" opacity=".25"/>`,
  machine: (_good, main, accent) => `
    <rect x="82" y="82" width="236" height="74" rx="12" fill="url(#body)"/><rect x="212" y="150" width="106" height="148" fill="${dark(main, 0.1)}"/><rect x="82" y="290" width="236" height="34" rx="8" fill="${dark(main, 0.25)}"/>
    <g fill="#${accent}"><circle cx="112" cy="118" r="12"/><circle cx="148" cy="118" r="12"/></g><circle cx="270" cy="118" r="18" fill="#f4f4f0"/><path d="M270 118l9-10" stroke="#b3392f" stroke-width="3"/>
    <rect x="122" y="156" width="60" height="16" fill="#7d868c"/><path d="M126 172h52v14h-52z" fill="#aeb6bb"/><path d="M126 178l-54 8" stroke="#2b2420" stroke-width="13" stroke-linecap="round"/>
    <path d="M128 236h50q0 50-25 50t-25-50z" fill="#f7f3ea"/><path d="M146 188v46M160 188v46" stroke="#5a3422" stroke-width="4"/>
    <path d="M232 156q-8 60-18 86" stroke="#c9ced2" stroke-width="7" fill="none" stroke-linecap="round"/>`,
  // The metal is the accent and the handle the main colour, so the shading calls `light` on the
  // accent and the 'body' gradient isn't used.
  portafilter: (_good, main, accent) => `
    <path d="M232 200l92 62" stroke="#${main}" stroke-width="30" stroke-linecap="round"/><path d="M222 192l36 26" stroke="#8d949a" stroke-width="20"/>
    <ellipse cx="160" cy="200" rx="84" ry="68" fill="#${accent}"/><ellipse cx="160" cy="190" rx="84" ry="62" fill="${light(accent, 0.4)}"/><ellipse cx="160" cy="192" rx="68" ry="48" fill="#4a2a1b"/><ellipse cx="152" cy="186" rx="40" ry="22" fill="#6b432b"/>`,
  tamper: (_good, _main, accent) => `
    <path d="M168 92q32-26 64 0q10 40-12 70q-6 14-6 52h-28q0-38-6-52q-22-30-12-70z" fill="url(#body)"/>
    <rect x="176" y="206" width="48" height="40" fill="#8d949a"/><path d="M132 244h136q8 0 8 8v56q0 16-16 16H140q-16 0-16-16v-56q0-8 8-8z" fill="#${accent}"/><path d="M124 262h152" stroke="#fff" stroke-width="4" opacity=".6"/>`,
  jug: (_good, main, accent) => `
    <path d="M264 158q66 0 60 66t-56 52" fill="none" stroke="#${accent}" stroke-width="16" stroke-linecap="round"/>
    <path d="M118 96h152l-8 60q28 40 28 92v52q0 24-24 24H132q-24 0-24-24v-52q0-52 28-92z" fill="url(#body)"/><path d="M118 96q-26 2-34 26q24 6 46 24z" fill="${dark(main, 0.08)}"/>
    <ellipse cx="194" cy="98" rx="76" ry="14" fill="${light(main, 0.4)}"/><ellipse cx="196" cy="101" rx="62" ry="9" fill="#fdfaf2"/>`,
  canister: (_good, _main, accent) => `
    <rect x="124" y="122" width="152" height="202" rx="14" fill="url(#body)"/><rect x="118" y="92" width="164" height="38" rx="12" fill="#${accent}"/><rect x="182" y="76" width="36" height="18" rx="8" fill="${dark(accent, 0.2)}"/>
    <rect x="160" y="196" width="80" height="44" rx="5" fill="#f6f1e6"/><path d="M174 212h52M182 224h36" stroke="#8a8072" stroke-width="4" stroke-linecap="round"/>`,
  // The reading on the display is fixed text, not taken from the good. The accent colours its
  // digits.
  scale: (_good, main, accent) => `
    <path d="M100 236h200l22 62q6 26-20 26H98q-26 0-20-26z" fill="url(#body)"/><path d="M106 226h188l12 40H94z" fill="${light(main, 0.2)}"/><rect x="150" y="280" width="100" height="30" rx="5" fill="#10161b"/>
    <text x="200" y="302" font-size="21" fill="#${accent}" text-anchor="middle">18.0 g</text>
    <path d="M146 132h108q0 92-54 92t-54-92z" fill="#f2efe9"/><ellipse cx="200" cy="132" rx="54" ry="11" fill="#4a2a1b"/>`,
  scoop: (_good, main, accent) => `
    <g transform="rotate(-32 200 210)"><path d="M196 188h126q12 0 12 13t-12 13H196z" fill="#${main}"/><path d="M78 162h124v40q0 48-62 48t-62-48z" fill="url(#body)"/><ellipse cx="140" cy="162" rx="62" ry="19" fill="#${accent}"/><ellipse cx="140" cy="165" rx="52" ry="13" fill="#4a2a1b"/></g>`,
  // The 70 holes form seven rows of ten, with odd rows moved 5 to the right for a staggered mesh.
  // Hole 37 is in row 3, column 7, so x is 150 + 77 + 5 = 232 and y is 226.
  infuser: (_good, main, accent) => `
    <path d="M110 128h180v14H110z" fill="#${accent}"/><path d="M82 128h40v10H82zM278 128h40v10h-40z" fill="#${accent}"/><path d="M130 142h140l-14 150q-2 32-34 32h-44q-32 0-34-32z" fill="url(#body)"/>
    <g fill="${dark(main, 0.45)}" opacity=".6">${Array.from({ length: 70 }, (_, n) => `<circle cx="${150 + (n % 10) * 11 + (Math.floor(n / 10) % 2) * 5}" cy="${166 + Math.floor(n / 10) * 20}" r="2.600"/>`).join('')}</g>`,
  // The 11 wires fan out symmetrically around number 5, which starts at x 200 and drops straight.
  // Number 0 starts at 175 and ends 55 further left, number 10 starts at 225 and ends 55 further
  // right.
  whisk: (_good, main, accent) => `
    <rect x="172" y="62" width="56" height="116" rx="14" fill="url(#body)"/><path d="M172 164h56v12h-56z" fill="#3a2a20"/>
    <g fill="none" stroke="#${main}" stroke-width="5">${Array.from({ length: 11 }, (_, n) => `<path d="M${175 + n * 5} 176q${(n - 5) * 17} 74 ${(n - 5) * 11} 146"/>`).join('')}</g><path d="M150 236q50 18 100 0" stroke="#${accent}" stroke-width="5" fill="none"/>`,
  brush: (_good, main, accent) => `
    <g transform="rotate(35 200 200)"><rect x="184" y="40" width="32" height="170" rx="16" fill="url(#body)"/><rect x="164" y="200" width="72" height="36" rx="6" fill="#${main}"/><path d="M168 236h64l6 78h-76z" fill="#${accent}"/><path d="M182 238l-4 74M200 238v74M218 238l4 74" stroke="#fff" opacity=".2" stroke-width="3"/></g>`,
  apron: (_good, main, accent) => `
    <path d="M158 104q42-78 84 0" fill="none" stroke="#${accent}" stroke-width="9"/><path d="M154 100h92l10 60q12 22 44 26v120q0 18-18 18H118q-18 0-18-18V186q32-4 44-26z" fill="url(#body)"/>
    <rect x="150" y="216" width="100" height="62" rx="5" fill="${dark(main, 0.15)}" stroke="#${accent}" stroke-width="3" stroke-dasharray="7 5"/><path d="M100 194l-34 18M300 194l34 18" stroke="#${accent}" stroke-width="9" stroke-linecap="round"/>`,
  // The diamonds make five rows of three. Their tops are at x 144, 188 and 232, and the shift of
  // 12 moves them to 156, 200 and 244, centred on the cloth.
  towel: (_good, main, accent) => `
    <path d="M126 92h148v232H126z" fill="#${main}"/><g fill="#${accent}">${Array.from({ length: 15 }, (_, n) => `<path d="M${144 + (n % 3) * 44} ${112 + Math.floor(n / 3) * 42}l12 14-12 14-12-14z" transform="translate(12 0)"/>`).join('')}</g>
    <path d="M126 92h36v232h-36z" fill="#000" opacity=".08"/><path d="M118 84h164" stroke="#8a6a4a" stroke-width="11" stroke-linecap="round"/>`,
  // The eight slats lean inwards towards the seat: the first moves 7 to the right on its way down,
  // the last 7 to the left. They end at y 218, and the seat, which starts at 214 and is painted
  // later, hides their ends.
  chair: (_good, main, accent) => `
    <path d="M116 92q84-32 168 0l-14 128H130z" fill="none" stroke="#${main}" stroke-width="12"/><g stroke="#${main}" stroke-width="4">${Array.from({ length: 8 }, (_, n) => `<path d="M${138 + n * 18} 86l${(n - 3.5) * -2} 132"/>`).join('')}</g>
    <path d="M116 214h168q12 0 12 12v22H104v-22q0-12 12-12z" fill="#${accent}"/><path d="M104 248h192v12H104zM112 256l-14 68M288 256l14 68" fill="#${main}" stroke="#${main}" stroke-width="11" stroke-linecap="round"/>`,
  // The seat is one ellipse drawn twice, with the darker copy 10 lower, which gives it its
  // thickness. The table top is made the same way with a gap of 12.
  stool: (_good, main, accent) =>
    `<path d="M134 176l-24 146M266 176l24 146M200 176v146" stroke="#${main}" stroke-width="15" stroke-linecap="round"/><ellipse cx="200" cy="168" rx="100" ry="24" fill="${dark(main, 0.2)}"/><ellipse cx="200" cy="158" rx="100" ry="24" fill="#${accent}"/>`,
  bench: (_good, main, accent) =>
    `<path d="M92 212v110M308 212v110" stroke="${dark(main, 0.1)}" stroke-width="20"/><rect x="56" y="184" width="288" height="32" rx="5" fill="#${main}"/><path d="M64 194h180M120 206h210" stroke="#${accent}" stroke-width="3" opacity=".6"/><path d="M92 276h216" stroke="#${main}" stroke-width="11"/>`,
  table: (_good, main, accent) =>
    `<path d="M130 190l-14 132M270 190l14 132" stroke="#${main}" stroke-width="15" stroke-linecap="round"/><ellipse cx="200" cy="188" rx="126" ry="28" fill="${dark(main, 0.15)}"/><ellipse cx="200" cy="176" rx="126" ry="28" fill="#${accent}"/><ellipse cx="200" cy="175" rx="100" ry="20" fill="none" stroke="#${main}" stroke-width="3" opacity=".5"/>`,
  // The three woven bands follow the taper of the sides: each starts 6 further in and is 12
  // shorter than the one above. The last runs from x 124 to 276.
  basket: (_good, main, accent) =>
    `<path d="M140 160q10-90 60-90t60 90" fill="none" stroke="#${accent}" stroke-width="11"/><path d="M104 156h192l-24 150q-4 18-22 18H150q-18 0-22-18z" fill="url(#body)"/>${[0, 1, 2].map((n) => `<path d="M${112 + n * 6} ${196 + n * 40}h${176 - n * 12}" stroke="#${accent}" stroke-width="12" stroke-dasharray="14 8"/>`).join('')}<ellipse cx="200" cy="156" rx="96" ry="15" fill="${dark(main, 0.35)}"/>`,
  vase: (_good, main, accent) =>
    `<g stroke="#6f8a5a" stroke-width="5" fill="none"><path d="M196 110q-30-30-26-68M204 110q26-24 34-60"/></g><g fill="#8fa878"><ellipse cx="168" cy="50" rx="10" ry="20" transform="rotate(-14 168 50)"/><ellipse cx="240" cy="56" rx="10" ry="20" transform="rotate(26 240 56)"/></g><path d="M168 102h64l-6 40q64 34 64 100q0 82-70 82h-40q-70 0-70-82q0-66 64-100z" fill="url(#body)"/><path d="M112 226q88 34 176 0" stroke="#${accent}" stroke-width="13" fill="none" opacity=".7"/><ellipse cx="200" cy="102" rx="32" ry="7" fill="${dark(main, 0.4)}"/>`,
  // The stripe at 196 is the broad one, at 15 against 6, so changing that number in the list also
  // means changing the comparison. The sine lets the fringe follow the curved hem: threads start
  // at y 304 at both edges and at 314 in the middle.
  throw: (_good, main, accent) =>
    `<path d="M108 132q92-26 184 0v170q-92 24-184 0z" fill="#${main}"/>${[168, 196, 252].map((y) => `<path d="M108 ${y}q92-24 184 0" stroke="#${accent}" stroke-width="${y === 196 ? 15 : 6}" fill="none"/>`).join('')}<g stroke="#${accent}" stroke-width="4">${Array.from({ length: 13 }, (_, n) => `<path d="M${116 + n * 14} ${304 + Math.sin((n / 12) * Math.PI) * 10}v18"/>`).join('')}</g>`,
  cushion: (_good, _main, accent) =>
    `<path d="M104 118q96 20 192 0q-20 96 0 192q-96-20-192 0q20-96 0-192z" fill="url(#body)"/><path d="M132 146q68 12 136 0q-12 68 0 136q-68-12-136 0q12-68 0-136z" fill="none" stroke="#${accent}" stroke-width="5" stroke-dasharray="3 9" stroke-linecap="round"/>`,
  lamp: (_good, main, accent) =>
    `<path d="M200 30v64" stroke="#4a4540" stroke-width="5"/><circle cx="200" cy="212" r="104" fill="#${accent}" opacity=".35"/><g fill="none" stroke="#${main}" stroke-width="7"><ellipse cx="200" cy="200" rx="86" ry="106"/><ellipse cx="200" cy="200" rx="46" ry="106"/><path d="M200 94v212M120 160q80 24 160 0M116 214q84 26 168 0M132 262q68 18 136 0"/></g><circle cx="200" cy="196" r="25" fill="#fff6d8"/>`,
  mirror: (_good, _main, accent) =>
    `<circle cx="200" cy="204" r="116" fill="url(#body)"/><circle cx="200" cy="204" r="88" fill="#${accent}"/><path d="M146 232l70-84M170 252l88-104" stroke="#fff" stroke-width="13" opacity=".6" stroke-linecap="round"/>`,
  // Each row is a centre and a radius. The rings must go from large to small, or the bigger ones
  // would cover the rest: a plate of radius 62 gets rings of 49.6, 37.2, 24.8 and 12.4, accent
  // first and then alternating with the main colour.
  plates: (_good, main, accent) =>
    [
      [140, 150, 62],
      [262, 132, 48],
      [248, 246, 66],
      [130, 262, 44],
    ]
      .map(
        ([x = 0, y = 0, r = 0]) =>
          `<circle cx="${x}" cy="${y}" r="${r}" fill="#${main}"/>${[0.8, 0.6, 0.4, 0.2].map((part, n) => `<circle cx="${x}" cy="${y}" r="${r * part}" fill="#${n % 2 ? main : accent}"/>`).join('')}`,
      )
      .join(''),
  // Counts down from 2 so that the smallest tray, furthest back, is painted first and the nearest
  // covers it. Number 2 is 168 wide at y 200, number 0 is 232 wide at y 268. The middle one is
  // darkened to set it apart.
  tray: (_good, main, accent) =>
    [2, 1, 0]
      .map(
        (n) =>
          `<path d="M${84 + n * 16} ${200 + (2 - n) * 34}h${232 - n * 32}l-14 46H${98 + n * 16}z" fill="${n % 2 ? dark(main, 0.12) : `#${main}`}"/><path d="M${84 + n * 16} ${200 + (2 - n) * 34}h${232 - n * 32}l-3 9H${87 + n * 16}z" fill="#${accent}"/>`,
      )
      .join(''),
  hammock: (_good, main, accent) =>
    `<path d="M44 100l52 74M356 100l-52 74" stroke="#8a6a4a" stroke-width="5"/><path d="M90 168q110 190 220 0q-20 150-110 150T90 168z" fill="#${accent}"/><path d="M90 168q110 150 220 0q-24 112-110 112T90 168z" fill="#${main}"/><path d="M116 206q84 92 168 0" stroke="#${accent}" stroke-width="7" fill="none"/>`,
}

/**
 * The font goes into each picture as base64 because a browser loads no outside files for an SVG
 * shown as an image. It is read once, up front, so a missing package stops the script before the
 * old pictures are deleted.
 */
const font = await readFile(
  join(root, 'node_modules/@fontsource-variable/geist/files/geist-latin-wght-normal.woff2'),
  'base64',
)

/**
 * Builds the complete SVG for one good. It has no side effects; the loop below turns the text into
 * a picture.
 */
function draw(good: Good): string {
  const { kind, main, accent } = good.picture
  const drawing = DRAWINGS[kind]
  // Without this check a kind with no entry would fail as a call on undefined. The message names
  // the kind, so it's clear which drawing to add above.
  if (!drawing) throw new Error(`nobody has drawn a ${kind}`)
  // Defines a gradient from left to right: lighter at the left edge, close to the colour itself at
  // 30 percent, 22 percent darker at the right. That makes flat shapes look round. The ids must
  // match the url(#...) references in the drawings, and the colour must come without its #.
  const round = (id: string, colour: string) =>
    `<linearGradient id="${id}"><stop offset="0" stop-color="${light(colour, 0.12)}"/><stop offset=".3" stop-color="${light(colour, 0.05)}"/><stop offset="1" stop-color="${dark(colour, 0.22)}"/></linearGradient>`
  // The background is the average of both colours, taken 82 percent of the way to a warm white, so
  // it goes with the good but stays pale. Black and white as the pair would give '808080' first
  // and then 'e2dfda'.
  const ground = mix(mix(main, accent, 0.5), 'f7f4ee', 0.82)
  // The namespace is required because the SVG is loaded as an image of its own. Background, floor
  // and shadow come before the drawing, which has to lie on top, and the size matches the canvas
  // used in the loop.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400" viewBox="0 0 400 400">
    <style>@font-face { font-family: Geist; src: url(data:font/woff2;base64,${font}); font-weight: 100 900 } text { font-family: Geist; font-weight: 650; letter-spacing: -.02em }</style>
    <defs>${round('body', main)}${round('lid', mix(main, '101418', 0.2))}</defs>
    <rect width="400" height="400" fill="#${ground}"/><path d="M0 292h400v108H0z" fill="#${mix(ground, '6b5d4d', 0.07)}"/>
    <ellipse cx="200" cy="325" rx="124" ry="11" fill="#2b2420" opacity=".16"/>${drawing(good, main, accent)}</svg>`
}

/**
 * A real browser does the rendering, with its own font handling and WebP encoder. It uses a
 * Chromium already on the machine; set CHROMIUM if it is somewhere else. Launching before the
 * folder is cleared means a wrong path leaves the old pictures in place.
 */
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' })
const page = await browser.newPage()
// Clearing the folder gets rid of pictures whose goods have since been removed or renamed. With
// force, a folder that doesn't exist yet is no error.
await rm(folder, { recursive: true, force: true })
await mkdir(folder, { recursive: true })
// Joins the goods of all the listed shops into one list; a new shop has to be added here to get
// pictures. flatMap also passes the index and the array, so a second parameter on `readGoods`
// would receive the index unless the call is wrapped.
for (const good of ['kettle-and-crane', 'coral-and-cane', 'dunga-pantry', 'menengai-botanicals'].flatMap(
  readGoods,
)) {
  // The callback runs inside the page and can't see this script's variables, which is why the SVG
  // is handed over as an argument and the picture comes back as a string.
  const picture = await page.evaluate(async (svg) => {
    const image = new Image()
    // The encoding is needed because the SVG is full of # signs, and an unescaped one would end
    // the data address and start a fragment.
    image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
    // Waits until the image can be painted; without it the canvas could be saved blank. It also
    // rejects for SVG that can't be parsed, so a malformed drawing ends the run instead of giving
    // an empty picture.
    await image.decode()
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = 400
    canvas.getContext('2d')?.drawImage(image, 0, 0)
    // Returns a data address with the WebP bytes in base64, at quality 0.8.
    return canvas.toDataURL('image/webp', 0.8)
  }, draw(good))
  // Everything up to the comma is the address's header; the rest is decoded from base64 into the
  // file. Pictures of all the shops share one folder and are named by slug alone, so two goods
  // with the same slug would overwrite each other.
  await writeFile(join(folder, `${good.slug}.webp`), picture.slice(picture.indexOf(',') + 1), 'base64')
}
// Reached after the last picture is written. Without it Chromium would stay open and keep the
// script from ending.
await browser.close()
