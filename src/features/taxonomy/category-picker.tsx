/*
 * Lets a merchant switch the store's categories on and off in bulk. The dialog loads the
 * categories, shows them as checkboxes and keeps the merchant's choice as a set of ids, while the
 * inner component only holds the search text and reports each new set upwards. Saving runs in two
 * steps: first the products in categories about to be turned off are counted, then, if there are
 * some, the merchant confirms, and only after that is the selection written. The write reads the
 * stored state again and merges it with the choice.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import {
  type Category,
  getAllCategories,
  setCategoriesActiveBulk,
} from '@/services/taxonomy/category-service'
import { useSeen } from '@/shared/forms/use-seen'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { SearchField } from '@/ui/search-field'
import { Spinner } from '@/ui/spinner'
import { toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { mentions } from './mentions'
import { categoryPickerQuery, countShownProducts } from './taxonomy-service'

interface PickedCategoriesProps {
  categories: readonly Category[]
  selected: ReadonlySet<string>
  onChange: (selected: Set<string>) => void
}

function PickedCategories({ categories, selected, onChange }: PickedCategoriesProps) {
  // The search narrows only which checkboxes are drawn. The counter, "Select all" and "Clear" work
  // on the whole list, so ticked categories stay ticked while they are filtered out of view.
  const [search, setSearch] = useState('')
  const matchingCategories = categories.filter(({ name, description }) =>
    mentions([name, description], search),
  )
  const toggle = (id: string, on: boolean) => {
    // Copied because the incoming set belongs to the parent, and React would skip the render if
    // the same set came back.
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
      {matchingCategories.length === 0 ? (
        <p className="py-8 text-center text-ink-soft">{`No categories match “${search}”.`}</p>
      ) : (
        <div className="grid gap-2 sm:grid-cols-2">
          {matchingCategories.map(({ id, name, description }) => (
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

/**
 * The default covers data that has not loaded yet, which then counts as nothing active.
 */
const activeIds = (categories: readonly Category[] = []) =>
  categories.filter(({ active }) => active).map(({ id }) => id)

/** Sets at once which of the platform's categories the store sells in. */
export function CategoryPicker({ onClose }: { onClose: () => void }) {
  const query = useQuery(categoryPickerQuery(useStoreId()))
  // Null means that nothing has been touched yet, which differs from an empty set: "Clear" gives
  // an empty set, and the dialog then shows zero ticked instead of falling back to the loaded
  // state.
  const [changedIds, setChangedIds] = useState<Set<string> | null>(null)
  const categories = query.data ?? []
  // The active ids the merchant started from. Both the merge on saving and the count of hidden
  // products compare against this list, so it has to be the state the choice was made on.
  const seen = activeIds(useSeen(query.data, changedIds !== null))
  const selected = changedIds ?? new Set(seen)

  const save = useStoreMutation({
    mutationFn: async (storeId, chosen: string[]) => {
      // A colleague may have switched others on or off since.
      const stored = activeIds(await getAllCategories(storeId))
      // Three lists go into the merge: what is stored now, what the merchant saw and what was
      // chosen. With only the chosen ids, a category switched on elsewhere in the meantime could
      // not be told from one the merchant unticked.
      return setCategoriesActiveBulk(storeId, mergedSelection(stored, seen, chosen))
    },
    invalidates: [['categories'], ['subcategories']],
    // Counts come from the saved result, not from the ticked boxes, because the merge may have
    // changed the number. With 12 categories and 9 ids returned it reads "9 kept, 3 turned off";
    // with 12 returned it says all are on.
    successToast: (_, { length: kept }) => ({
      title: 'Categories updated',
      description:
        kept < categories.length
          ? `${kept} kept, ${categories.length - kept} turned off. You can change this any time.`
          : `All ${kept} categories are on.`,
    }),
    errorToast: 'Could not save',
  })
  const { confirm, dialog } = useConfirmDialog()
  // Asks only about categories that were on and are now unticked. If a, b and c were seen and a, c
  // and d are selected, just b is counted; d is newly on and hides nothing.
  const countHidden = useStoreMutation({
    mutationFn: (storeId) =>
      countShownProducts(
        storeId,
        seen.filter((id) => !selected.has(id)),
      ),
    errorToast: 'Could not save',
  })
  // A count of zero skips the question, since no shopper would miss a product. Declining leaves
  // the dialog open with the selection intact.
  const saveSelection = async (hiddenCount: number) => {
    const isSure =
      hiddenCount === 0 ||
      (await confirm({
        tone: 'danger',
        title: `Take ${formatCount(hiddenCount, 'product')} offline?`,
        message: 'They are in categories that you turn off, so shoppers would no longer see them.',
        undo: 'Turn the categories on again to bring them back.',
        confirmLabel: 'Turn off',
      }))
    if (isSure) save.mutate([...selected], { onSuccess: onClose })
  }
  // Saving hangs on the success of the count, so a failed count shows its error and writes
  // nothing. An empty selection is turned away before any request is made.
  const submit = () => {
    if (selected.size > 0) countHidden.mutate(undefined, { onSuccess: saveSelection })
    else
      toastError(
        'Keep at least one category',
        'Products need somewhere to go, and an empty catalogue cannot be imported into.',
      )
  }

  // Covers both requests, so the buttons stay blocked while products are counted as well as while
  // the selection is written.
  const isSaving = save.isPending || countHidden.isPending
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
          <Button
            variant="primary"
            busy={isSaving}
            disabled={query.isFetching || !query.data}
            onClick={submit}
          >
            {isSaving ? 'Saving…' : 'Save selection'}
          </Button>
        </>
      }
    >
      <QueryState
        query={query}
        loading={<Spinner className="mx-auto my-16 size-5 text-ink-faint" />}
        errorTitle="Could not load categories"
      >
        {() => <PickedCategories categories={categories} selected={selected} onChange={setChangedIds} />}
      </QueryState>
      {dialog}
    </Dialog>
  )
}
