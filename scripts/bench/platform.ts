import { type Browser, chromium, type Request } from '@playwright/test'
import { DEMO_PEOPLE } from '../../backend/demo/known.ts'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
import { backOfficePaths, storefrontPaths } from '../../tests/pages/route-tables.ts'
import { newFolder } from '../bench-folders.ts'
import { figure, timeOf } from '../figures.ts'
import { fillPlatform } from '../fill-platform.ts'
import { startPostgres } from '../postgres.ts'
import { startServer } from '../server-process.ts'
import { findChromium } from '../tools.ts'

const STORES = 2000

/** What these pages ask the backend for, each request once. */
async function requestsOf(browser: Browser, address: string, paths: string[], signsIn: boolean) {
  const page = await browser.newPage({ baseURL: address, serviceWorkers: 'block' })
  const found = new Map<string, Request>()
  page.on('request', (request) => {
    const { pathname } = new URL(request.url())
    if (/^\/(rest|functions)\//.test(pathname) && request.method() !== 'OPTIONS')
      found.set([request.method(), request.url(), request.postData()].join(' '), request)
  })
  if (signsIn) {
    await page.goto('/login')
    await page.getByLabel('Email').fill(DEMO_PEOPLE.owner.email)
    await page.getByLabel('Password', { exact: true }).fill(DEFAULT_DEMO_PASSWORD)
    await page.getByRole('button', { name: 'Sign in' }).click()
    await page.waitForURL((url) => url.pathname !== '/login')
  }
  for (const path of paths) {
    await page.goto(path)
    await page.waitForLoadState('networkidle', { timeout: 5000 }).catch(() => {})
    if (process.env.VERBOSE) console.log(path, found.size, Math.round(performance.now()))
  }
  const requests = await Promise.all([...found.values()].map(async (request) => ({
      name: decodeURIComponent(request.url().replace(/^.*\/v1\//, '')),
      url: request.url().replace(/\/\/[^/]+/, `//${new URL(address).host.replace(/^[^:]*\./, '')}`),
      method: request.method(),
      headers: await request.allHeaders(),
      body: request.postData() ?? undefined,
  })))
  await page.close()
  return requests
}
type Asked = Awaited<ReturnType<typeof requestsOf>>[number]

/** The least of three times, since the first finds nothing prepared. */
async function fastest({ url, method, headers, body }: Asked): Promise<number> {
  const times: number[] = []
  for (let n = 0; n < 3; n++)
    times.push(await timeOf(async () => {
      const response = await fetch(url, { method, headers: Object.fromEntries(Object.entries(headers).filter(([name]) => !/^:|^(host|connection|content-length|accept-encoding)$/.test(name))), body })
      const text = await response.text()
      if (response.status >= 500) throw new Error(`${url}: ${text}`)
    }))
  return Math.min(...times)
}

export async function timeRequests(address: string, log = (_: string) => {}): Promise<string[]> {
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  const shop = address.replace(/\/\/[^:]+/, '//shop.localhost')
  const lines: string[] = []
  try {
    for (const [name, limit, requests] of [
      ['a small store', 100, await requestsOf(browser, address, await backOfficePaths('marketplace', false), true)],
      ['the storefront', 300, await requestsOf(browser, shop, [...(await storefrontPaths()).filter((path) => !path.includes(':')), '/search?q=mug', '/products?sort=price_asc', '/category/home-living', '/store/KETTLE'], false)],
    ] as const) {
      const timed: { request: Asked; time: number }[] = []
      for (const request of requests) {
        const time = await fastest(request)
        timed.push({ request, time })
        log(`${time.toFixed(0)}\t${request.method} ${request.name} ${request.body ?? ''}`)
      }
      timed.sort((a, b) => b.time - a.time)
      lines.push(`${name}, ${timed.length} requests, the slowest:`)
      for (const { request, time } of timed.slice(0, 10)) lines.push(`  ${request.name.slice(0, 100)} ${request.body?.slice(0, 80) ?? ''}: ${figure(time, limit)}`)
    }
    return lines
  } finally {
    await browser.close()
  }
}
