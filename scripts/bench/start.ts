import { copyDemo, firstStart, timeStart } from '../bench-folders.ts'
import { figure } from '../figures.ts'

export async function measureStart(): Promise<string[]> {
  return [
    `first start, with the demo shop: ${figure((await firstStart()).seconds, 20, 's', 1)}`,
    `second start until the page answers: ${figure(await timeStart(await copyDemo()), 3, 's', 1)}`,
  ]
}
