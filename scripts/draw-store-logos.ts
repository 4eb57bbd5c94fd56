// Draws the logos of the demo's stores, named by their codes: npx tsx scripts/draw-store-logos.ts
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { DEMO_STORE, RIVAL_STORE } from '../backend/demo/known.ts'
import { findChromium } from './tools.ts'

const LOGOS = {
  // A kettle with a crane's neck for its spout.
  [DEMO_STORE.code]: {
    ground: '#24324a',
    ink: '#f3dfb5',
    drawing: `<path d="M24 68h40l-5-30H31zM34 38q10-18 22 0"/><path d="M60 56q16 0 12-18t8-16l8 5"/><circle cx="80" cy="24" r="1"/>`,
  },
  // Woven cane.
  [RIVAL_STORE.code]: {
    ground: '#f2ded3',
    ink: '#c2553b',
    drawing: `<path d="M26 38h48M26 50h48M26 62h48M38 26v48M50 26v48M62 26v48"/><circle cx="50" cy="50" r="34"/>`,
  },
  // A jar above the lake.
  DUNGA1: {
    ground: '#f4c95d',
    ink: '#27485a',
    drawing: `<path d="M36 30h28M38 30v6q-6 4-6 12v10h36V48q0-8-6-12v-6"/><path d="M22 70q7-7 14 0t14 0 14 0 14 0"/>`,
  },
  // A leaf from a crater.
  MENEN1: {
    ground: '#2f5d4a',
    ink: '#e8f0d8',
    drawing: `<path d="M50 66q-22-18 0-44 22 26 0 44zM50 34v40"/><path d="M22 78l14-14M78 78L64 64M22 78h56"/>`,
  },
}

const folder = join(import.meta.dirname, '../backend/demo/goods/logos')
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
const page = await browser.newPage({ viewport: { width: 256, height: 256 } })
await mkdir(folder, { recursive: true })
for (const [code, { ground, ink, drawing }] of Object.entries(LOGOS)) {
  await page.setContent(
    `<style>body { margin: 0; background: ${ground} }</style><svg viewBox="0 0 100 100" fill="none" stroke="${ink}" stroke-width="4" stroke-linecap="round" stroke-linejoin="round">${drawing}</svg>`,
  )
  await writeFile(join(folder, `${code}.png`), await page.screenshot())
}
await browser.close()
