/*
 * Shows the store's categories as a grid of cards, with loading, failure and emptiness left to
 * QueryState. The list comes from cmsCategoriesQuery. Editing is handed to the parent through
 * onEdit, whereas deletion is handled here with useDeleteContent.
 */
import { useQuery } from '@tanstack/react-query'
import { Lock, Pencil, Trash2 } from 'lucide-react'
import { createElement, type ReactNode } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { useDeleteContent } from '../use-delete-content'
import { type CmsCategory, cmsCategoriesQuery } from './categories-service'
import { categoryIconOrDefault } from './category-icons'

/**
 * Takes null as well, which gives the default icon; the empty state uses that. The icon is hidden
 * from screen readers because a name or title stands beside it.
 */
const iconOf = (name: string | null) => createElement(categoryIconOrDefault(name), { 'aria-hidden': true })

interface ContentCategoryListProps {
  /**
   * Used here just as the first step offered in the empty state.
   */
  createButton: ReactNode
  /** Left out for who may only look. */
  onEdit?: (category: CmsCategory) => void
}

export function ContentCategoryList({ createButton, onEdit }: ContentCategoryListProps) {
  // The store's id is part of the query key, so another store gets a list of its own instead of
  // the cached one.
  const query = useQuery(cmsCategoriesQuery(useStoreId()))
  // remove takes the name along with the id. The footer is drawn beside QueryState and not inside
  // it, so it stays in place when the list reloads or its last category goes.
  const { remove, footer } = useDeleteContent('category')
  // Without onEdit a card has no buttons at all, so that one prop governs deleting as well as
  // editing. With it, an ordinary category gets Edit and Delete, and a system category gets Edit
  // and a lock beside its name. A category without a description gets no empty paragraph.
  return (
    <>
      <QueryState
        query={query}
        errorTitle="Failed to load CMS data. Please try again."
        empty={
          <EmptyState
            icon={iconOf(null)}
            title="No categories found."
            description="Categories sort your posts for their readers."
            action={firstStep(createButton, 'Add your first category')}
          />
        }
      >
        {(categories) => (
          <ul className="grid grid-cols-1 gap-3 sm:grid-cols-2 xl:grid-cols-3">
            {categories.map((category) => (
              <li key={category.id} className="rounded-xl border border-line bg-surface p-4 text-sm">
                <div className="flex items-center gap-1">
                  <span className="mr-2 grid size-10 shrink-0 place-items-center rounded-lg bg-brand-50 text-brand-700 [&_svg]:size-5">
                    {iconOf(category.icon)}
                  </span>
                  <div className="min-w-0 flex-1">
                    <p className="flex items-center gap-1.5 font-medium">
                      <span className="truncate">{category.name}</span>
                      {category.is_system && (
                        <span role="img" title="System category" aria-label="System category">
                          <Lock className="size-3 text-ink-faint" />
                        </span>
                      )}
                    </p>
                    <p className="truncate text-ink-faint text-xs">{category.slug}</p>
                  </div>
                  {onEdit && (
                    <IconButton label="Edit" icon={<Pencil />} size="sm" onClick={() => onEdit(category)} />
                  )}
                  {onEdit && !category.is_system && (
                    <IconButton
                      label="Delete"
                      icon={<Trash2 />}
                      size="sm"
                      onClick={() => remove(category.id, category.name)}
                    />
                  )}
                </div>
                {category.description && (
                  <p className="mt-3 line-clamp-2 text-ink-soft">{category.description}</p>
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryState>
      {footer}
    </>
  )
}
