import { type ComponentType, useEffect, useState } from 'react'
import { watchToasts } from '@/ui/toast'

const loadToastArea = () => import('@/ui/toast-area')

/** Fetches the toast area now: once the connection is lost it can't be fetched to say that something failed. */
export function preloadToasts(): void {
  loadToastArea().catch(() => undefined)
}

/** Mounted once. The toast renderer is loaded after the first screen, or for the first toast. */
export function Toaster() {
  const [Area, setArea] = useState<ComponentType | null>(null)
  useEffect(() => {
    if (Area) return
    const load = () => {
      loadToastArea().then(
        (module) => setArea(() => module.ToastArea),
        () => undefined, // Without a network the notices wait: the next one tries again.
      )
    }
    const stop = watchToasts(load)
    const soon = setTimeout(load, 4000)
    return () => {
      stop()
      clearTimeout(soon)
    }
  }, [Area])
  return Area && <Area />
}
