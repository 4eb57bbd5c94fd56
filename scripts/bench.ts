// npm run bench: prints what each module of scripts/bench measures; with names, only those. Figures are from one run
// on this machine. "npm run bench fill" lays a large store into the data folder, and runs only when it is named.
import { readdirSync } from 'node:fs'
import { cpus } from 'node:os'

const [, ...wanted] = process.argv.slice(2)
const names = readdirSync('scripts/bench')
  .filter((file) => file.endsWith('.ts'))
  .map((file) => file.replace(/\.ts$/, ''))
  .filter((name) => (wanted.length ? wanted.includes(name) : name !== 'fill'))

console.log(`${cpus().length} cores, ${cpus()[0]?.model ?? 'unknown processor'}, Node.js ${process.version}`)
for (const name of names) {
  const [measure] = Object.values(
    (await import(`./bench/${name}.ts`)) as Record<string, () => Promise<string[]>>,
  )
  console.log(`\n${name}`)
  for (const line of (await measure?.()) ?? []) console.log(`  ${line}`)
}
process.exit()
