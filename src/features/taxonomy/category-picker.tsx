import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import {
  type Category,
  getAllCategories,
  setCategoriesActiveBulk,
} from '@/services/taxonomy/category-service'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { FailedState } from '@/ui/failed-state'
import { SearchField } from '@/ui/search-field'
import { Spinner } from '@/ui/spinner'
import { toast } from '@/ui/toast'
import { reasonOf, tellFailure } from './failures'
import { mentions } from './mentions'

export interface CategoryPickerProps {
  open: boolean
  onClose: () => void
  onSaved?: () => void
}

interface PickedCategoriesProps {
  categories: readonly Category[]
  selected: ReadonlySet<string>
  onChange: (selected: Set<string>) => void
}

function PickedCategories({ categories, selected, onChange }: PickedCategoriesProps) {
  const [search, setSearch] = useState('')
  const passing = categories.filter(({ name, description }) => mentions([name, description], search))
  const toggle = (id: string, on: boolean) => {
    const next = new Set(selected)
    if (on) next.add(id)
    else next.delete(id)
    onChange(next)
  }
  return (
    <>
      <div className="sticky -top-0.5 z-10 -mx-1 flex flex-col gap-2 bg-surface px-1 pb-1">
        <SearchField
          label="Search categories"
          value={search}
          onValueChange={setSearch}
          className="sm:w-full"
        />
        <div className="flex items-center gap-1 text-ink-soft">
          <p className="flex-1 tabular-nums">{`${selected.size} of ${categories.length} on`}</p>
          <Button size="sm" variant="ghost" onClick={() => onChange(new Set(categories.map(({ id }) => id)))}>
            Select all
          </Button>
          <Button size="sm" variant="ghost" onClick={() => onChange(new Set())}>
            Clear
          </Button>
        </div>
      </div>
      {passing.length === 0 ? (
        <p className="py-8 text-center text-ink-soft">{`No categories match “${search}”.`}</p>
      ) : (
        <div className="grid gap-2 sm:grid-cols-2">
          {passing.map(({ id, name, description }) => (
            <Checkbox
              key={id}
              checked={selected.has(id)}
              onCheckedChange={(on) => toggle(id, on)}
              label={<span className="font-medium">{name}</span>}
              hint={<span className="block truncate">{description}</span>}
              className={cn(
                'w-full min-w-0 rounded-lg border p-3 pointer-coarse:py-3 [&>span:last-child]:flex-1',
                selected.has(id) ? 'border-brand-600 bg-brand-50/50' : 'border-line hover:border-line-strong',
              )}
            />
          ))}
        </div>
      )}
    </>
  )
}

function OpenPicker({ onClose, onSaved }: Omit<CategoryPickerProps, 'open'>) {
  const { storeId } = useCurrentStore()
  const [changed, setChanged] = useState<Set<string> | null>(null)
  const [isSaving, setIsSaving] = useState(false)
  const { data, isFetching, error, refetch } = useQuery({
    queryKey: [storeId, 'categories', 'picker'],
    queryFn: async () => {
      try {
        return await getAllCategories(storeId ?? '')
      } catch (failure) {
        tellFailure(reasonOf(failure, 'Please try again.'), 'Could not load categories')
        throw failure
      }
    },
    enabled: storeId !== null,
    retry: false,
    // What is on now is asked anew each time the picker opens.
    gcTime: 0,
  })
  const categories = data ?? []
  const selected = changed ?? new Set(categories.filter(({ active }) => active).map(({ id }) => id))

  const save = async () => {
    if (!storeId || isSaving) return
    if (selected.size === 0) {
      toast({
        title: 'Keep at least one category',
        description: 'Products need somewhere to go, and an empty catalogue cannot be imported into.',
        variant: 'destructive',
      })
      return
    }
    setIsSaving(true)
    try {
      await setCategoriesActiveBulk(storeId, [...selected])
      const off = categories.length - selected.size
      toast({
        title: 'Categories updated',
        description:
          off > 0
            ? `${selected.size} kept, ${off} turned off. You can change this any time.`
            : `All ${selected.size} categories are on.`,
      })
      onSaved?.()
      onClose()
    } catch (failure) {
      tellFailure(reasonOf(failure, 'Please try again.'), 'Could not save')
    }
    setIsSaving(false)
  }

  return (
    <Dialog
      size="lg"
      title="What do you actually sell?"
      description="Your store starts with every category switched on. Keep the ones you sell and turn the rest off — shoppers only see what is on, and you can change this whenever you like."
      onClose={onClose}
      bodyClassName="flex flex-col gap-3"
      footer={
        <>
          <Button disabled={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="primary" busy={isSaving} disabled={isFetching || !data} onClick={save}>
            {isSaving ? 'Saving…' : 'Save selection'}
          </Button>
        </>
      }
    >
      {isFetching ? (
        <Spinner className="mx-auto my-16 size-5 text-ink-faint" />
      ) : error ? (
        <FailedState title="Could not load categories" error={error.message} onRetry={() => refetch()} />
      ) : (
        <PickedCategories categories={categories} selected={selected} onChange={setChanged} />
      )}
    </Dialog>
  )
}

/** Sets at once which of the platform's categories the store sells in. */
export function CategoryPicker({ open, ...rest }: CategoryPickerProps) {
  return open ? <OpenPicker {...rest} /> : null
}
