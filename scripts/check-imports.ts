// Holds the direction of imports: a layer imports only itself and the layers below it, and no feature another. And what
// runs without the development packages imports none of them.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'

/**
 * The position is the height, from ui at 0 to shell at 5. Names with a comma between them share a
 * height and may import each other. No folder is looked up under "surfaces": it holds place 4 for
 * the list below.
 */
const LAYERS = ['ui', 'foundation', 'services,devices', 'shared', 'surfaces', 'shell']
const SURFACES = ['features', 'storefront', 'operator', 'agency', 'developers', 'site']
const root = resolve(import.meta.dirname, '..')
const src = join(root, 'src')

/** The layer's height, and the area inside it that must keep to itself. */
function place(file: string): { level: number; area: string } {
  // A file in src/features/sales gets level 4 and the area features/sales, one in src/ui gets
  // level 0. An unknown folder, or a file directly in src, gets -1.
  const [top = '', second = ''] = relative(src, file).split('/')
  if (SURFACES.includes(top)) return { level: 4, area: top === 'features' ? `features/${second}` : top }
  return { level: LAYERS.findIndex((layer) => layer.split(',').includes(top)), area: top }
}

const faults: string[] = []
for (const entry of readdirSync(src, { recursive: true, withFileTypes: true })) {
  if (!entry.isFile() || !/\.tsx?$/.test(entry.name)) continue
  const file = join(entry.parentPath, entry.name)
  const from = place(file)
  if (from.level < 0) faults.push(`${relative(src, file)} stands outside the known layers`)
  for (const [, target = ''] of readFileSync(file, 'utf8').matchAll(
    /(?:from|import)\s*\(?\s*['"]([^'"]+)['"]/g,
  )) {
    // Anything else is the name of a package, which has no layer.
    if (!target.startsWith('@/') && !target.startsWith('.')) continue
    const path = target.startsWith('@/') ? join(src, target.slice(2)) : resolve(dirname(file), target)
    if (relative(src, path).startsWith('..')) {
      // Only tests may reach out of src. Either way the target has no layer to compare.
      if (!/\.test\.tsx?$/.test(file)) faults.push(`${relative(src, file)} reaches out of src: ${target}`)
      continue
    }
    const to = place(path)
    if (target.startsWith('@/features/') && from.area === to.area)
      faults.push(`${relative(src, file)} imports its own feature by alias; use a relative path: ${target}`)
    // Surfaces are the one layer divided inside: features/a may import neither features/b nor
    // storefront, though all stand at 4.
    const sideways = from.level === to.level && from.level === 4 && from.area !== to.area
    if (to.level > from.level || sideways) faults.push(`${relative(src, file)} may not import ${target}`)
  }
}

/** What `npm start`, `npm run move` and `npm run operator` may load. */
const RUNS =
  /^(backend|src|vite\.config\.ts|scripts\/(start|client|move|operator|end-with-npm|first-screen-chunks|preload-hints|test-workers)\.ts)/
const TESTS = /\btesting\b|\.test\./
const { devDependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
const sources = ['backend', 'src', 'scripts'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
)
for (const file of [...sources, 'vite.config.ts']) {
  if (!/\.tsx?$/.test(file) || !RUNS.test(file) || TESTS.test(file)) continue
  for (const [, target = ''] of readFileSync(join(root, file), 'utf8').matchAll(
    /(?:^(?:import|export) (?!type )(?:[^'";]* from )?|\bimport\()'((?:@[^/']+\/)?[^/'.]+)/gm,
  )) {
    if (target in devDependencies)
      faults.push(`${file} needs ${target} at run time: list it in the dependencies of package.json`)
  }
}
// Everything is collected first, so one run shows all faults.
for (const fault of faults) console.error(fault)
if (faults.length) process.exit(1)
