import { type ComponentType, lazy } from 'react'

const LAST_PAUSE_MS = 16_000

/** `lazy` for part of a page: when its script doesn't arrive it is asked for again, since an error would take the page. */
export const lazyPart = <Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) =>
  lazy(async () => {
    for (let pause = 500; ; pause *= 2) {
      try {
        return await load()
      } catch (error) {
        if (pause > LAST_PAUSE_MS) throw error
        await new Promise((resolve) => setTimeout(resolve, pause))
      }
    }
  })
