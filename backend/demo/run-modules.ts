import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

interface Module<Context> {
  default: (context: Context) => Promise<void>
  after?: string[]
}

/**
 * Calls the default export of each module in a folder, in alphabetical order. A module that needs the rows of others
 * names them: `export const after = ['wholesale']`.
 */
export async function runModules<Context>(folder: string, context: Context): Promise<void> {
  const done = new Set<string>()
  async function run(name: string, waiting: string[]): Promise<void> {
    if (done.has(name)) return
    if (waiting.includes(name))
      throw new Error(`These wait for each other: ${[...waiting, name].join(' -> ')}`)
    const module: Module<Context> = await import(pathToFileURL(join(folder, `${name}.ts`)).href)
    for (const earlier of module.after ?? []) await run(earlier, [...waiting, name])
    await module.default(context)
    done.add(name)
  }
  for (const file of readdirSync(folder).sort()) {
    if (/^[\w-]+\.ts$/.test(file)) await run(file.slice(0, -'.ts'.length), [])
  }
}
