import { defineConfig, mergeConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import viteConfig from './vite.config.ts'

/** Small files that take longer than all others. Begun late, they would keep one core busy while the rest wait. */
const LONGEST = /\/month\.test\.ts$/

/** On a new checkout Vitest knows no times yet, and begins with the largest files. */
class TestOrder extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLongest = ({ moduleId }: TestSpecification) => LONGEST.test(moduleId)
    const sorted = await super.sort(files)
    return [...sorted.filter(isLongest), ...sorted.filter((file) => !isLongest(file))]
  }
}

/** Apart from Vite's, which also builds the client where Vitest isn't installed. */
export default defineConfig((environment) =>
  mergeConfig(viteConfig(environment), { test: { sequence: { sequencer: TestOrder } } }),
)
