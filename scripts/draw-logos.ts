// Draws the product's logos into public. Run it after changing them: npx tsx scripts/draw-logos.ts
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from '@playwright/test'

const root = join(import.meta.dirname, '..')
/**
 * The key ends each file name, as in mv-bag-white.png. The value becomes the page's text colour,
 * which the strokes take up as currentColor.
 */
const TONES = { blue: '#2563EB', white: '#FFFFFF' }

/** The letters M and V in one stroke. */
const monogram = 'M7 25.5V7.5L16 18.5L25 7.5V25.5'

const mark = (box: string, inner: string) =>
  `<svg viewBox="${box}" fill="none" stroke="currentColor" stroke-linecap="round" stroke-linejoin="round">${inner}</svg>`

/**
 * Half of the stroke lies outside the path, so x from 7 to 25 becomes 4.5 to 27.5, still inside
 * the box of 32.
 */
const icon = mark('0 0 32 32', `<path d="${monogram}" stroke-width="5"/>`)
const bag = mark(
  '0 0 32 32',
  `<path d="M11 9.5V8a5 5 0 0 1 10 0v1.5" stroke-width="2.4"/>
   <path d="M5.2 9.5h21.6l1.6 16.2a3 3 0 0 1-3 3.3H6.6a3 3 0 0 1-3-3.3z" stroke-width="2.4"/>
   <path d="M10.5 24V15.5L16 21l5.5-5.5V24" stroke-width="2.8"/>`,
)

/**
 * The height is exact and scales the text, while the width is only the most that a picture may
 * take.
 */
const LOGOS = {
  'mv-long': { width: 760, height: 160, body: `${bag}<b>Merovant</b>` },
  'mv-bag': { width: 256, height: 256, body: bag },
  'mv-icon': { width: 256, height: 256, body: icon },
  'mv-admin': { width: 760, height: 160, body: `${bag}<b>MV Admin</b>` },
}

const font = await readFile(
  join(root, 'node_modules/@fontsource-variable/geist/files/geist-latin-wght-normal.woff2'),
  'base64',
)
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' })
const page = await browser.newPage()
await mkdir(join(root, 'public/branding'), { recursive: true })
for (const [name, { width, height, body }] of Object.entries(LOGOS)) {
  for (const [tone, colour] of Object.entries(TONES)) {
    await page.setViewportSize({ width, height })
    // At a height of 160 the gap is 13.3 pixels and the text 124.8.
    await page.setContent(`<style>
      @font-face { font-family: Geist; src: url(data:font/woff2;base64,${font}); font-weight: 100 900 }
      body { margin: 0; display: flex; align-items: center; gap: ${height / 12}px; color: ${colour}; height: ${height}px }
      svg { height: 100%; flex: none }
      b { font: 650 ${height * 0.78}px/1 Geist; letter-spacing: -0.035em }
    </style>${body}`)
    // Measured before the font is ready, the name would have the width of a fallback font.
    await page.evaluate(() => document.fonts.ready)
    const end = await page.evaluate(() => document.body.lastElementChild?.getBoundingClientRect().right ?? 0)
    // Cuts off the empty space after the name: an end at 610.3 gives a width of 611. Rounding down
    // would shave the last letter.
    const clip = { x: 0, y: 0, width: Math.min(width, Math.ceil(end)), height }
    const picture = await page.screenshot({ omitBackground: true, clip })
    await writeFile(join(root, `public/branding/${name}-${tone}.png`), picture)
  }
}
// What a home screen and a browser tab show: the letters within the circle that some devices cut out.
for (const size of [192, 512]) {
  await page.setViewportSize({ width: size, height: size })
  // At 192 the svg is 115.2 wide and its strokes end about 56 pixels from the centre, well within
  // the circle's 96.
  await page.setContent(`<style>
    body { margin: 0; display: grid; place-items: center; height: ${size}px; background: ${TONES.blue}; color: ${TONES.white} }
    svg { width: 60% }
  </style>${icon}`)
  for (const name of ['icon', 'web-app-manifest'])
    await page.screenshot({ path: join(root, `public/${name}-${size}x${size}.png`) })
}
await browser.close()
