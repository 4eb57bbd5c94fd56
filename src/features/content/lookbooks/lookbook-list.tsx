/*
 * Lists the store's lookbooks page by page as cards, with a preview for everyone and with edit and
 * delete for those who are given `onEdit`. The list state holds the paging and feeds the query;
 * the query's rows become cards, and its total drives the range line, the empty state and the
 * pagination. Editing is passed up to the parent, while preview and deletion are handled here. The
 * preview and the deletion footer are rendered outside the query's state, so they do not depend on
 * how the query stands.
 */
import { Eye, Image, Images, Pencil, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Badge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ContentStatusBadge } from '../content-status'
import { Picture } from '../picture'
import { RangeLine } from '../range-line'
import { useDeleteContent } from '../use-delete-content'
import { LookbookPreview } from './lookbook-preview'
import { type CmsLookbook, cmsLookbooksQuery } from './lookbooks-service'

/**
 * Counts markers over all images, and not distinct products: images with 2, 0 and 1 hotspots give
 * 3, and a product marked twice counts twice. An image without a hotspot list counts as none.
 */
const hotspotCount = ({ images }: CmsLookbook) => images.flatMap(({ hotspots = [] }) => hotspots).length

interface LookbookListProps {
  /**
   * Placed by this list only in the empty state, as the suggested first step.
   */
  createButton: ReactNode
  /** Left out for who may only look. */
  onEdit?: (lookbook: CmsLookbook) => void
}

export function LookbookList({ createButton, onEdit }: LookbookListProps) {
  const storeId = useStoreId()
  // Dates on the cards are shown in the store's time zone and not the browser's.
  const timeZone = useStoreTimezone()
  // Ten lookbooks to a page and no filters.
  const list = useListState({ filters: {}, pageSize: 10 })
  // The list state supplies the request, and the store id is added here, so the query is bound to
  // the current store.
  const query = usePagedQuery(list, (request) => cmsLookbooksQuery(storeId, request))
  // Holds the record itself and not its id, so an open preview keeps showing the lookbook as it
  // was when clicked, even if the rows are loaded again.
  const [previewedLookbook, setPreviewedLookbook] = useState<CmsLookbook | null>(null)
  // `remove` is given the title along with the id. The `footer` that comes with it has to stay in
  // the output below.
  const { remove, footer } = useDeleteContent('lookbook')

  // The card's buttons are made transparent and not hidden, so the keyboard can still reach them;
  // focus then reveals them, and on touch screens they are always visible. Delete depends on
  // `onEdit` too, although it never calls it: without that prop both buttons are gone. The date is
  // that of publishing, or of creation for a lookbook with no publishing date.
  const card = (lookbook: CmsLookbook) => (
    <li
      key={lookbook.id}
      className="group flex flex-col overflow-hidden rounded-xl border border-line bg-surface text-sm"
    >
      <div className="relative">
        <Picture url={lookbook.featured_image} alt={lookbook.title} className="aspect-video w-full" />
        <div className="absolute inset-x-2 top-2 flex justify-between *:flex *:rounded-md *:bg-surface">
          <span className="px-1.5">
            <ContentStatusBadge status={lookbook.status} />
          </span>
          {lookbook.images.length > 0 && (
            <span title="Images">
              <Badge icon={<Images />}>{lookbook.images.length}</Badge>
            </span>
          )}
        </div>
        <div className="absolute right-2 bottom-2 flex gap-1 opacity-0 focus-within:opacity-100 group-hover:opacity-100 pointer-coarse:opacity-100">
          <IconButton
            label="Preview"
            icon={<Eye />}
            variant="secondary"
            onClick={() => setPreviewedLookbook(lookbook)}
          />
          {onEdit && (
            <>
              <IconButton
                label="Edit"
                icon={<Pencil />}
                variant="secondary"
                onClick={() => onEdit(lookbook)}
              />
              <IconButton
                label="Delete"
                icon={<Trash2 />}
                variant="secondary"
                onClick={() => remove(lookbook.id, lookbook.title)}
              />
            </>
          )}
        </div>
      </div>
      <div className="flex flex-1 flex-col gap-1 p-4">
        <h2 className="truncate font-medium">{lookbook.title}</h2>
        {lookbook.description && <p className="line-clamp-2 text-ink-soft">{lookbook.description}</p>}
        <p className="mt-auto flex justify-between pt-1 text-ink-faint text-xs tabular-nums">
          <span>{formatStoreDate(lookbook.published_at ?? lookbook.created_at, timeZone)}</span>
          <span>{formatCount(hotspotCount(lookbook), 'product')}</span>
        </p>
      </div>
    </li>
  )

  // The empty state depends on the total and not on the rows, so a page without rows does not
  // claim that there are no lookbooks. The ref marks the top of the list for the list state.
  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      <QueryState query={query} errorTitle="Failed to load CMS data. Please try again.">
        {({ rows, total }) => (
          <>
            <RangeLine list={list} total={total} label="lookbooks" />
            {total === 0 && (
              <EmptyState
                icon={<Image />}
                title="No lookbooks found."
                description="Pictures in which shoppers press on the products that they show."
                action={firstStep(createButton, 'Create your first lookbook')}
              />
            )}
            <ul className="grid grid-cols-1 gap-3 sm:grid-cols-2 lg:grid-cols-3">{rows.map(card)}</ul>
            <PaginationFooter label="lookbooks" {...list.pagination(total)} />
          </>
        )}
      </QueryState>
      {previewedLookbook && (
        <LookbookPreview lookbook={previewedLookbook} onClose={() => setPreviewedLookbook(null)} />
      )}
      {footer}
    </div>
  )
}
