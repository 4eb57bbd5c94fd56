/*
 * Measures how much JavaScript a visitor loads, in two ways. For the home and sign-in pages,
 * loadedBy opens a real browser on a running copy of the demo and adds up what came over the
 * network. For each page module, perPage reckons the gzipped size from the build's manifest
 * without a browser. The manifest is read relative to the working directory, so a finished build
 * has to be there.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from '@playwright/test'
import { copyDemo } from '../bench-folders.ts'
import { figure } from '../figures.ts'
import { startServer } from '../server-process.ts'
import { findChromium } from '../tools.ts'

/**
 * The part of a Vite manifest entry that is used here. `imports` holds keys of the manifest, not
 * file names.
 */
interface Chunk {
  file: string
  isEntry?: boolean
  imports?: string[]
}

const kilobytes = (bytes: number) => `${(bytes / 1024).toFixed(0)} KB`

/** What a page and the app around it load before the page shows, from the build's own list. */
function perPage(): string[] {
  const manifest = JSON.parse(readFileSync('dist/client/.vite/manifest.json', 'utf8')) as Record<
    string,
    Chunk
  >
  const sizes = new Map<string, number>()
  // Chunks shared by many pages are read and compressed once, then taken from the map.
  const sizeOf = (file: string) => {
    const size = sizes.get(file) ?? gzipSync(readFileSync(join('dist/client', file))).length
    sizes.set(file, size)
    return size
  }
  // The set is handed down through the calls, so a chunk that was already met is not followed
  // again and circular imports come to an end. Dynamic imports are not followed.
  const withImports = (name: string, names = new Set<string>()): Set<string> => {
    if (!names.has(name)) {
      names.add(name)
      for (const next of manifest[name]?.imports ?? []) withImports(next, names)
    }
    return names
  }
  const entries = Object.keys(manifest).filter((name) => manifest[name]?.isEntry)
  return Object.keys(manifest)
    .filter((name) => /-page\.tsx$/.test(name))
    .map((page) => {
      // A set, so that a chunk needed by both the entry and the page counts once.
      const loadedFiles = new Set([...entries, page].flatMap((name) => [...withImports(name)]))
      const total = [...loadedFiles].reduce((sum, name) => sum + sizeOf(manifest[name]?.file ?? ''), 0)
      return { page: page.replace(/^src\//, ''), total }
    })
    .sort((a, b) => b.total - a.total)
    .map(({ page, total }) => `${kilobytes(total).padStart(8)}  ${page}`)
}

async function loadedBy(address: string): Promise<number> {
  // A new browser for each address starts with an empty cache. If findChromium gives nothing,
  // Playwright uses its own.
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  const page = await browser.newPage()
  const scripts: Promise<number>[] = []
  // Listens before the page is opened, so that the first scripts count too. The sizes arrive later
  // and are awaited together.
  page.on('requestfinished', (request) => {
    if (request.resourceType() === 'script')
      scripts.push(request.sizes().then((sizes) => sizes.responseBodySize))
  })
  await page.goto(address, { waitUntil: 'networkidle' })
  const total = (await Promise.all(scripts)).reduce((sum, size) => sum + size, 0)
  await browser.close()
  return total
}

export async function measureScripts(): Promise<string[]> {
  const folder = await copyDemo()
  const program = await startServer(folder)
  try {
    const signIn = await loadedBy(`${program.address}/login`)
    const homeBytes = await loadedBy(program.address.replace(/\/\/[^:]+/, '//www.localhost'))
    return [
      `a browser loads for the site's home page: ${figure(homeBytes / 1024, 220, 'KB')} gzipped`,
      `a browser loads for the sign-in page: ${figure(signIn / 1024, 170, 'KB')} gzipped`,
      'and before each page shows:',
      ...perPage(),
    ]
  } finally {
    await program.stop()
  }
}
