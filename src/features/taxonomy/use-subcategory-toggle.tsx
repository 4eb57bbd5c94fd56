/*
 * Decides what a press on a subcategory's switch sets off and runs it. `toggle` counts what else
 * would have to change: active descendants when switching off, inactive ancestors when switching
 * on. With none, the row is switched at once; otherwise the count is kept in a prompt, and
 * confirming it starts the matching cascade. The mutations share one pending id, so a new press is
 * ignored while one of them is under way.
 */
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { plural } from '@/foundation/text/plural'
import {
  activateSubcategoryWithAncestors,
  type FiledSubcategory,
  setSubcategoryActive,
  setSubcategoryActiveCascade,
} from '@/services/taxonomy/subcategory-service'
import { countActiveDescendants, countInactiveAncestors } from '@/services/taxonomy/subcategory-tree'
import { subcategoryNoun } from './subcategory-rows'
import { type CascadePrompt, Emphasis, TaxonomyNoticeDialog } from './taxonomy-notice-dialog'
import type { Taxonomy } from './taxonomy-service'

/** Switches a subcategory on or off, asking first when that changes its branch or its parents too. */
export function useSubcategoryToggle({ categories, subcategories }: Taxonomy) {
  // `about` tells which of the two questions is open, and with it which mutation a confirmation
  // starts.
  const [prompt, setPrompt] = useState<(CascadePrompt & { about: 'branch' | 'parents' }) | null>(null)
  const closePrompt = () => setPrompt(null)

  const toggleOne = useStoreMutation({
    // Sends the target state worked out from the row as shown. Pressing an active row asks for
    // inactive, even if the stored state has changed since.
    mutationFn: (storeId, { id, active }: FiledSubcategory) => setSubcategoryActive(id, storeId, !active),
    invalidates: [['subcategories']],
    // Reads the state from the result, so the text names the new state and not the one before the
    // press.
    successToast: ({ name, active }) => ({
      title: 'Subcategory Updated',
      description: `${name} is now ${active ? 'active' : 'inactive'}`,
    }),
    errorToast: { title: 'Error', description: 'Failed to update subcategory status. Please try again.' },
  })

  // Fixed to false: this cascade only switches off, and switching on has its own mutation below.
  const deactivateBranch = useStoreMutation({
    mutationFn: (storeId, { id }: CascadePrompt) => setSubcategoryActiveCascade(id, storeId, false),
    invalidates: [['subcategories']],
    // The count was taken when the prompt opened. It excludes the row itself, which is why the
    // name stands beside it.
    successToast: (_, { name, count }) => ({
      title: 'Subcategory Deactivated',
      description: `${name} and ${count} nested ${subcategoryNoun(count)} were deactivated.`,
    }),
    errorToast: { title: 'Error', description: 'Failed to deactivate. Please try again.' },
  })

  const activateParents = useStoreMutation({
    // The inactive ancestors can include the category, so the category lists are invalidated along
    // with the subcategories.
    mutationFn: (storeId, { id }: CascadePrompt) => activateSubcategoryWithAncestors(id, storeId),
    invalidates: [['subcategories'], ['categories']],
    successToast: (_, { name }) => ({
      title: 'Activated',
      description: `${name} and its parent(s) are now active.`,
    }),
    errorToast: { title: 'Error', description: 'Failed to activate. Please try again.' },
  })

  // At most one id comes out, from the first mutation with a pending input. An open prompt alone
  // does not mark the row.
  const togglingId = (toggleOne.pendingInput ?? deactivateBranch.pendingInput ?? activateParents.pendingInput)
    ?.id
  const toggle = (subcategory: FiledSubcategory) => {
    if (togglingId) return
    const { id, name, active } = subcategory
    // Both counts come from the lists passed in, not from the backend. An inactive row under one
    // inactive parent in an inactive category has 2 ancestors in its way, and so gets the question
    // about its parents.
    const count = active
      ? countActiveDescendants(id, subcategories)
      : countInactiveAncestors(id, subcategories, categories)
    if (count > 0) setPrompt({ about: active ? 'branch' : 'parents', id, name, count })
    else toggleOne.mutate(subcategory)
  }

  // The two questions exclude each other, as `about` holds a single value. Each confirmation
  // passes on the prompt, whose id drives the change and whose name fills the toast.
  const dialog = (
    <>
      {prompt?.about === 'branch' && (
        <TaxonomyNoticeDialog
          title="Deactivate subcategory?"
          cancelLabel="Cancel"
          confirmLabel="Deactivate branch"
          onConfirm={() => deactivateBranch.mutate(prompt)}
          onClose={closePrompt}
        >
          Deactivating <Emphasis>{prompt.name}</Emphasis> will also deactivate its{' '}
          <Emphasis>{prompt.count}</Emphasis>
          {` nested ${subcategoryNoun(prompt.count)}, so the whole branch turns off together.`}
        </TaxonomyNoticeDialog>
      )}
      {prompt?.about === 'parents' && (
        <TaxonomyNoticeDialog
          tone="info"
          title="Parent is inactive"
          cancelLabel="Keep inactive"
          confirmLabel="Activate parent(s) too"
          onConfirm={() => activateParents.mutate(prompt)}
          onClose={closePrompt}
        >
          <Emphasis>{prompt.name}</Emphasis> sits under <Emphasis>{prompt.count}</Emphasis>
          {` inactive ${plural(prompt.count, 'parent')}. An active subcategory can't live under an inactive parent — activate the parent(s) too, or keep this one inactive for now.`}
        </TaxonomyNoticeDialog>
      )}
    </>
  )
  return { toggle, togglingId, dialog }
}
