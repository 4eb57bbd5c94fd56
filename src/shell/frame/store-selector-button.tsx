/*
 * Shows the current store's name on a button and, while its open state is set, a dialog with the
 * store switcher. The switcher's code is fetched when the dialog first renders it, with a skeleton
 * in its place until then. Dialog and switcher share one close function, so dismissing the dialog
 * and finishing a switch end in the same state.
 */
import { ChevronsUpDown, Store as StoreIcon } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { loadOrReload } from '@/foundation/runtime/load-page'
import { useStore, useStoreSwitcher } from '@/foundation/store/use-store'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { Skeleton } from '@/ui/skeleton'

/**
 * React's lazy expects a module with a default export, so the named one is wrapped. The import
 * doesn't start before StoreSwitcher is first rendered.
 */
const StoreSwitcher = lazy(async () => ({
  default: (await loadOrReload(() => import('./store-switcher'))).StoreSwitcher,
}))

/** Names the open store and opens the list of the others. */
export function StoreSelectorButton({ className }: { className?: string }) {
  // Loading before initialization is the first load and may show "Loading stores...". Loading
  // after it is a refresh, which leaves the name in place and adds a note beside it.
  const { isLoading, isInitialized } = useStore()
  // The name wins over both placeholder texts: "Select Store" appears only without a current store
  // and outside the first load.
  const { currentStore, stores, hasMultipleStores } = useStoreSwitcher()
  // The dialog is mounted only while this is true, so each opening starts with a new switcher and
  // none of the last one's state.
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <>
      <button
        type="button"
        aria-haspopup="dialog"
        title={currentStore?.store_name}
        onClick={() => setOpen(true)}
        className={cn(
          'focus-ring tap-height flex h-9 min-w-[200px] items-center gap-2 rounded-lg border border-line bg-surface px-3 text-left font-medium text-ink text-sm transition-colors hover:border-line-strong hover:bg-canvas',
          // Kept in its place, so that it gets the focus back.
          open && 'invisible',
          className,
        )}
      >
        <StoreIcon aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
        <span className="min-w-0 flex-1 truncate">
          {/* Translated by the browser, a text beside others would stay that of the last store. */}
          <span>
            {currentStore?.store_name ?? (isLoading && !isInitialized ? 'Loading stores...' : 'Select Store')}
          </span>
          {currentStore && isLoading && isInitialized && (
            <span className="ml-1.5 font-normal text-ink-faint text-xs">(refreshing...)</span>
          )}
        </span>
        {hasMultipleStores && <Badge className="tabular-nums">{stores.length}</Badge>}
        <ChevronsUpDown aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
      </button>
      {open && (
        <Dialog
          size="sm"
          title="Switch Store"
          description="Select a store to switch to or manage your stores"
          onClose={close}
        >
          <Suspense fallback={<Skeleton className="h-48" />}>
            <StoreSwitcher onClose={close} />
          </Suspense>
        </Dialog>
      )}
    </>
  )
}
