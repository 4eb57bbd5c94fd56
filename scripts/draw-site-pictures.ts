// Draws the goods and scenery of the public site's mock-ups: npx tsx scripts/draw-site-pictures.ts
import { chromium } from '@playwright/test'
import { findChromium } from './tools.ts'

/**
 * The index starts at 0, so each drawing below puts its first line at the base number it adds to.
 */
const lines = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index)).join('')

/** On a plain ground, with a soft shadow. */
const product = (ground: string, drawing: string) => ({
  width: 400,
  height: 400,
  svg: `<filter id="shadow"><feDropShadow dy="10" stdDeviation="9" flood-opacity=".18"/></filter>
    <rect width="400" height="400" fill="${ground}"/><g filter="url(#shadow)" stroke-linecap="round" stroke-linejoin="round">${drawing}</g>`,
})

const sleeve = `<path d="M146 112q-38 8-48 44L66 292l38 10 38-118z" fill="#35594a"/><path d="M66 288l39 10-4 17-39-10z" fill="#243f34"/>`
const pocket = `<path d="M158 236l-9 46" stroke="#1d332a" stroke-width="5"/><path d="M158 238l4 11" stroke="#d9a15b" stroke-width="4"/>`
/**
 * Turns x into 400 - x, so a point at 146 gets its twin at 254. The axis is x = 200, the middle of
 * a product's picture; a drawing centred elsewhere would come out shifted.
 */
const mirrored = (drawing: string) => `${drawing}<g transform="matrix(-1 0 0 1 400 0)">${drawing}</g>`

/**
 * Later paths cover earlier ones: the sleeves come first so that the body hides their inner edges,
 * and the zip and cords come after the hood they lie on.
 */
const shell = `${mirrored(sleeve)}
  <path d="M146 112l54-12 54 12q14 40 12 80l4 128q-70 14-140 0l4-128q-2-40 12-80z" fill="#416b59"/>
  <path d="M200 100l54 12q14 40 12 80l4 128q-35 7-70 7z" fill="#3b6251"/>
  <path d="M130 308q70 14 140 0v15q-70 14-140 0z" fill="#243f34"/>
  <path d="M136 170q64 14 128 0" fill="none" stroke="#2c4b3e" stroke-width="2.5"/>
  <path d="M154 112q-4-58 46-58t46 58q-16 24-46 30-30-6-46-30z" fill="#4b7a66"/>
  <path d="M172 104q0-32 28-32t28 32q-10 18-28 26-18-8-28-26z" fill="#1d332a"/>
  <path d="M200 132v196" stroke="#1d332a" stroke-width="4"/>
  <path d="M200 144v14M184 136l-3 42M216 136l3 42" stroke="#d9a15b" stroke-width="3.5"/>
  ${mirrored(pocket)}<rect x="228" y="190" width="22" height="12" rx="2" fill="#e9dfc9"/>`

/**
 * The trim repeats the outline at heel and toe, so a change to the first path must be made in the
 * second too. The eight ribs stand at x = 182 to 252, inside the cuff, and their thin black
 * darkens whatever trim is given.
 */
const sock = (
  color: string,
  trim: string,
) => `<path d="M176 66h82v168q0 34-26 52l-84 50q-34 16-50-10t10-50l56-42q12-10 12-28z" fill="${color}"/>
  <path d="M258 222v12q0 34-26 52l-16 10q-16-56 42-74zM148 336q-34 16-50-10t10-50l14-10q34 22 40 62z" fill="${trim}"/>
  <rect x="173" y="60" width="88" height="40" rx="6" fill="${trim}"/>
  ${lines(8, (index) => `<path d="M${182 + index * 10} 66v28" stroke="#000" stroke-opacity=".16" stroke-width="2.5"/>`)}
  <path d="M176 118h82v10h-82zM176 136h82v5h-82z" fill="#f6eee0"/>`

/**
 * Fourteen steps of 0.449 radians make one full turn, so the small circles close into a ring
 * around the bobble. The knitted lines fan out from 184–216 at the top to 120–280 at the brim; the
 * fifth, at index 4, runs straight down x = 200.
 */
const beanie = `<circle cx="200" cy="92" r="28" fill="#efe4cf"/>
  ${lines(14, (index) => `<circle cx="${200 + 27 * Math.cos(index * 0.449)}" cy="${92 + 27 * Math.sin(index * 0.449)}" r="8" fill="#efe4cf"/>`)}
  <path d="M102 256q-4-140 98-140t98 140z" fill="#d59a34"/>
  ${lines(9, (index) => `<path d="M${184 + index * 4} 122Q${112 + index * 22} 150 ${120 + index * 20} 254" fill="none" stroke="#b57d22" stroke-width="3.5"/>`)}
  <rect x="90" y="242" width="220" height="76" rx="16" fill="#e0a843"/>
  ${lines(15, (index) => `<path d="M${102 + index * 14} 252v56" stroke="#bf872a" stroke-width="4"/>`)}
  <rect x="238" y="264" width="42" height="32" rx="4" fill="#5a3d28"/><path d="M247 288l9-15 5 8 4-5 7 12z" fill="#efe4cf"/>`

/**
 * Painted from the far hills to the near ones. The remainder makes the treetops uneven yet the
 * same on each run: they start at y = 280, 297, 314 and 295.
 */
const hills = `<rect width="1100" height="420" fill="#20382f"/><circle cx="880" cy="130" r="54" fill="#e0a843"/>
  <path d="M420 420L720 130l110 110 70-60 200 170v70z" fill="#4b7a66"/><path d="M720 130l44 44-30-6-16 20-14-22-26 6z" fill="#e9dfc9"/>
  <path d="M240 420l380-160 150 70 190-80 140 60v110z" fill="#35594a"/><path d="M0 420v-40q300-40 560-6t540-24v70z" fill="#182b24"/>
  ${lines(7, (index) => `<path d="M${790 + index * 44} ${280 + ((index * 17) % 36)}l22 100h-44z" fill="#182b24"/>`)}`

/**
 * Of the two socks, the second lies in front, 64 to the left of the first and 14 lower. The wide
 * scene skips the product frame and so has no shadow.
 */
const PICTURES = {
  'rec-shell': product('#e7ece6', shell),
  'rec-sock': product(
    '#f3e9e0',
    `<g transform="translate(56 -6)">${sock('#a8482a', '#34302d')}</g><g transform="translate(-8 8)">${sock('#c75d38', '#45403c')}</g>`,
  ),
  'rec-beanie': product('#e3e9f1', beanie),
  'store-hero': { width: 1100, height: 420, svg: hills },
}

const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
const page = await browser.newPage()
for (const [name, { width, height, svg }] of Object.entries(PICTURES)) {
  await page.setContent(`<svg width="${width}" height="${height}">${svg}</svg>`)
  // Only the svg's own box is captured, without the page's default margin. The path is relative to
  // the working folder, so the script has to be started from the one that holds public.
  await page.locator('svg').screenshot({ path: `public/landing/${name}.png` })
}
await browser.close()
