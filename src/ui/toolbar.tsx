import { SlidersHorizontal } from 'lucide-react'
import { Children, isValidElement, type ReactNode, useId, useState } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { SearchField } from '@/ui/search-field'

export interface ToolbarProps {
  /** The search field first, then the filters. */
  children?: ReactNode
  /** At the right: the view, an export. */
  end?: ReactNode
  /** A filter is in use: phones mark the button that the filters are behind. */
  filtered?: boolean
  className?: string
}

/** The line above a list that narrows it. Filters in it keep their own width; on phones a button beside the search shows them. */
export function Toolbar({ children, end, filtered = false, className }: ToolbarProps) {
  const [search, ...filters] = Children.toArray(children)
  const filtersId = useId()
  const [isOpen, setIsOpen] = useState(false)
  const folds = filters.length > 0 && isValidElement(search) && search.type === SearchField
  return (
    <div className={cn('flex flex-wrap items-center gap-2', className)}>
      {folds ? (
        <>
          <div className="flex w-full items-center gap-2 sm:contents">
            {search}
            <IconButton
              variant="secondary"
              label={filtered ? 'Filters, in use' : 'Filters'}
              icon={<SlidersHorizontal />}
              aria-expanded={isOpen}
              aria-controls={filtersId}
              onClick={() => setIsOpen(!isOpen)}
              className={cn(
                'shrink-0 sm:hidden',
                (isOpen || filtered) && 'border-brand-600 bg-brand-50 text-brand-700',
              )}
            />
          </div>
          <div
            id={filtersId}
            className={cn('flex w-full flex-wrap gap-2 sm:contents', !isOpen && 'max-sm:hidden')}
          >
            {filters}
          </div>
        </>
      ) : (
        children
      )}
      {end && <div className="ml-auto flex items-center gap-2">{end}</div>}
    </div>
  )
}
