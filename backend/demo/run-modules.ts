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
  const finishedModules = new Set<string>()
  async function run(name: string, waitingModules: string[]): Promise<void> {
    if (finishedModules.has(name)) return
    if (waitingModules.includes(name))
      throw new Error(`These wait for each other: ${[...waitingModules, name].join(' -> ')}`)
    const module: Module<Context> = await import(pathToFileURL(join(folder, `${name}.ts`)).href)
    for (const earlierModule of module.after ?? []) await run(earlierModule, [...waitingModules, name])
    await module.default(context)
    finishedModules.add(name)
  }
  for (const file of readdirSync(folder).sort()) {
    if (/^[\w-]+\.ts$/.test(file)) await run(file.slice(0, -'.ts'.length), [])
  }
}
