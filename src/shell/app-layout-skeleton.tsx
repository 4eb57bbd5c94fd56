/*
 * Outlines the back office with placeholder blocks: side menu, top bar and page. Below `lg` the
 * menu is hidden and the rest spans the full width; from `lg` on, both are set in by the menu's
 * 16rem. The bar's height and offset equal those of `AdminTopBar` beside an expanded sidebar, so a
 * change to one has to be made in the other, or the layout jumps when loading ends.
 */
import { PageSkeleton } from '@/ui/page-skeleton'
import { Skeleton } from '@/ui/skeleton'

/**
 * Computed from the row and not at random, so the widths hold still between renders. They lie
 * between 55 and 89: rows 0 to 3 give 55, 68, 81 and 59. They also serve as React keys, which
 * works because all eleven differ.
 */
const ROW_WIDTHS = Array.from({ length: 11 }, (_, row) => 55 + ((row * 13) % 35))

/** The back office in outline, while it is not yet known what the person may see of it. */
export function AppLayoutSkeleton() {
  return (
    <div role="status" aria-busy="true" aria-label="Loading" className="h-dvh overflow-hidden">
      <div className="fixed inset-y-0 left-0 hidden w-[16rem] border-line border-r bg-surface pt-[var(--safe-top)] lg:block">
        <div className="flex h-[4rem] items-center border-line-soft border-b px-5">
          <Skeleton className="h-7 w-32" />
        </div>
        <div className="flex flex-col gap-0.5 p-3">
          <Skeleton className="mb-2 h-9" />
          {ROW_WIDTHS.map((width) => (
            <div key={width} className="flex h-9 items-center gap-3 px-3">
              <Skeleton className="size-4.5 shrink-0" />
              <Skeleton className="h-3" style={{ width: `${width}%` }} />
            </div>
          ))}
        </div>
      </div>
      <div className="fixed inset-x-0 top-0 flex h-[calc(4rem+var(--safe-top))] items-center justify-between border-line border-b bg-surface px-4 pt-[var(--safe-top)] lg:left-[16rem]">
        <Skeleton className="h-5 w-40" />
        <div className="flex gap-3">
          <Skeleton className="size-[2.25rem]" />
          <Skeleton className="size-[2.25rem]" />
          <Skeleton className="size-[2.25rem] rounded-full" />
        </div>
      </div>
      <div className="pt-[calc(4rem+var(--safe-top))] lg:pl-[16rem]">
        <PageSkeleton className="p-4 sm:p-6" />
      </div>
    </div>
  )
}
