/*
 * Shows a store's logo in a round frame, or a shop icon when there is none.
 */
import { Store } from 'lucide-react'
import { cn } from '@/ui/cn'
import type { DirectoryStore } from './store-service'

/**
 * The caller's classes follow the defaults, so that it can ask for another size. The icon takes
 * two fifths of the frame and grows with it.
 */
export function StoreLogo({ store, className }: { store: DirectoryStore; className?: string }) {
  return (
    <div
      className={cn(
        'grid size-12 shrink-0 place-items-center overflow-hidden rounded-full border border-line bg-surface',
        className,
      )}
    >
      {store.logo_url ? (
        <img
          src={store.logo_url}
          alt={`${store.store_name} logo`}
          loading="lazy"
          className="size-full object-contain"
        />
      ) : (
        <Store aria-hidden="true" className="size-2/5 text-ink-soft" />
      )}
    </div>
  )
}
