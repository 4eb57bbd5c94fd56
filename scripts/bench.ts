// npm run bench: prints what each module of scripts/bench measures; with names, only those. Figures are from one run
// on this machine. Two run only when they are named: "npm run bench fill" lays a large store into the data folder, and
// "npm run bench platform" needs a PostgreSQL server's programs and 8 GB on the disk.
import { readdirSync } from 'node:fs'
import { cpus } from 'node:os'
import { isOverLimit } from './figures.ts'

const NAMED_ONLY = ['fill.ts', 'platform.ts']

const [, ...requestedNames] = process.argv.slice(2)
const names = requestedNames.length
  ? requestedNames
  : readdirSync('scripts/bench')
      .filter((file) => file.endsWith('.ts') && !NAMED_ONLY.includes(file))
      .map((file) => file.replace(/\.ts$/, ''))

// Ends through the exit handlers, which remove the run's folders.
process.once('SIGINT', () => process.exit(130))

async function run(name: string): Promise<string[]> {
  const module: Record<string, () => Promise<string[]>> = await import(`./bench/${name}.ts`)
  const [measure] = Object.values(module)
  if (!measure) throw new Error('It exports nothing.')
  return measure()
}

const { fetch } = globalThis
const failures: string[] = []
let currentName = ''
function fail(error: unknown): void {
  console.error(error)
  failures.push(`${currentName} failed: ${Object(error).message ?? error}`)
}
process.on('unhandledRejection', fail)

const secondsSince = (began: number) => `${((performance.now() - began) / 1000).toFixed(0)} s`

console.log(`${cpus().length} cores, ${cpus()[0]?.model ?? 'unknown processor'}, Node.js ${process.version}`)
for (const name of names) {
  currentName = name
  console.log(`\n${name}`)
  const began = performance.now()
  await run(name).then((lines) => {
    for (const line of lines) console.log(`  ${line}`)
    failures.push(...lines.filter(isOverLimit).map((line) => `${name}: ${line.trim()}`))
  }, fail)
  // Some send the client's requests straight to their own backend.
  globalThis.fetch = fetch
  console.log(`  (ran ${secondsSince(began)})`)
}
console.log(
  `\nAfter ${secondsSince(0)}, ${failures.length ? 'over their limit or failed:' : 'every figure is within its limit.'}`,
)
for (const failure of failures) console.log(`  ${failure}`)
process.exit(failures.length ? 1 : 0)
