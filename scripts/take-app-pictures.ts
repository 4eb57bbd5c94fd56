// Retakes the downloads page's pictures from a fresh demo shop: npx tsx scripts/take-app-pictures.ts
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { DEMO_PEOPLE } from '../backend/demo/known.ts'
import { DEFAULT_DEMO_PASSWORD } from '../backend/server/settings.ts'
import { startServer } from './server-process.ts'
import { findChromium } from './tools.ts'

const folder = mkdtempSync(join(tmpdir(), 'merovant-app-pictures-'))
const server = await startServer(folder)
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
try {
  const app = await browser.newPage({
    baseURL: server.address,
    deviceScaleFactor: 2,
    reducedMotion: 'reduce',
  })
  await app.goto('/login?redirect=/inventory')
  await app.getByLabel('Email').fill(DEMO_PEOPLE.owner.email)
  await app.getByLabel('Password', { exact: true }).fill(DEFAULT_DEMO_PASSWORD)
  await app.keyboard.press('Enter')
  await app.waitForURL(({ pathname }) => pathname === '/inventory')

  /** A page of the app inside a device's bezel, as HTML. */
  async function device(path: string, width: number, height: number, style: string) {
    await app.setViewportSize({ width, height })
    await app.goto(path)
    await app.getByText('Acacia Honey').first().waitFor()
    await app.waitForLoadState('networkidle')
    const shot = await app.screenshot({ animations: 'disabled' })
    return `<img src="data:image/png;base64,${shot.toString('base64')}" style="position:absolute;border:14px solid #0b0e14;${style}">`
  }
  const shadow = 'box-shadow:0 40px 80px -20px #0b0e1466'
  const phones =
    (await device(
      '/inventory',
      390,
      820,
      `left:130px;top:170px;width:360px;border-radius:52px;rotate:-5deg;${shadow}`,
    )) +
    (await device(
      '/sales/new',
      390,
      820,
      `left:500px;top:90px;width:380px;border-radius:54px;rotate:4deg;${shadow}`,
    ))
  const counter =
    (await device('/sales/new', 1280, 860, 'left:10px;top:70px;width:1060px;border-radius:32px')) +
    (await device('/inventory', 390, 820, 'right:10px;bottom:20px;width:300px;border-radius:46px'))

  const canvas = await browser.newPage({ viewport: { width: 1040, height: 1040 } })
  await canvas.setContent(
    `<body style="margin:0;height:100vh;background:linear-gradient(150deg,#eef3ff,#b9cdf8)">${phones}`,
  )
  await canvas.screenshot({ path: 'public/branding/mv-phone-mockup.jpg', quality: 85 })
  await canvas.setViewportSize({ width: 1200, height: 1000 })
  await canvas.setContent(counter)
  await canvas.screenshot({ path: 'public/branding/mv-app-preview.png', omitBackground: true })
} finally {
  await browser.close()
  await server.stop()
  rmSync(folder, { recursive: true, force: true })
}
