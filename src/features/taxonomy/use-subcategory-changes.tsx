/*
 * Carries out the changes to a store's subcategories and keeps the cached taxonomy in step with
 * them. Each action calls the backend first and then either patches the cached list, when the
 * effect on it is known, or reloads, when other rows or categories may have changed too.
 * Activation changes that reach beyond one row wait in `prompt` for an answer. `create` and
 * `update` tell of a failure and throw it again, while the other actions end with the message.
 */
import { useState } from 'react'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { uploadAsChosen } from '@/services/media/uploads'
import {
  activateSubcategoryWithAncestors,
  createSubcategory,
  deleteSubcategory,
  type FiledSubcategory,
  getSubcategoryProductCount,
  setSubcategoryActiveCascade,
  toggleSubcategoryActive,
  updateSubcategory,
} from '@/services/taxonomy/subcategory-service'
import { countActiveDescendants, countInactiveAncestors } from '@/services/taxonomy/subcategory-tree'
import type { SubcategoryValues } from '@/shared/taxonomy/subcategory-form-modal'
import { toast } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useFileChooser } from '@/ui/use-file-chooser'
import { reasonOf, tellFailure } from './failures'
import { deletionMessage, subcategoryNoun } from './subcategory-rows'
import { TaxonomyNoticeDialog } from './taxonomy-notice-dialog'
import type { useSubcategories } from './use-subcategories'

interface Prompt {
  /** What an activation change would touch as well: the branch below, or what stands above. */
  about: 'branch' | 'parents'
  id: string
  name: string
  /**
   * At least 1 in an open prompt, because `toggle` switches directly when nothing else is
   * affected.
   */
  count: number
}

/**
 * This is PostgreSQL's code for a unique violation, which `update` words as a name clash.
 */
const isNameTaken = (error: unknown) => normalizeBackendError(error).code === '23505'

const Emphasis = ({ children }: { children: string | number }) => (
  <strong className="font-medium text-ink">{children}</strong>
)

/** Everything that a merchant can do to a subcategory, with the questions that come first. */
export function useSubcategoryChanges(storeId: string | null, taxonomy: ReturnType<typeof useSubcategories>) {
  const { categories, subcategories, patch, reload } = taxonomy
  const [togglingId, setTogglingId] = useState<string | null>(null)
  const [uploadingId, setUploadingId] = useState<string | null>(null)
  const [prompt, setPrompt] = useState<Prompt | null>(null)
  const { confirm, dialog: confirmDialog } = useConfirmDialog()

  // Lays the changed fields over the cached row, so fields missing from the answer keep their
  // values. An id that is not in the list adds nothing.
  const merge = (changed: Pick<FiledSubcategory, 'id'> & Partial<FiledSubcategory>) =>
    patch((list) => list.map((one) => (one.id === changed.id ? { ...one, ...changed } : one)))

  // Runs one activation change at a time and marks its row meanwhile. `work` covers the backend
  // call and the refresh after it, so a failure in either gives the same message. Errors end here,
  // and the callers' promises resolve.
  const whileToggling = async (id: string, failure: string, work: (store: string) => Promise<void>) => {
    if (!storeId || togglingId) return
    setTogglingId(id)
    try {
      await work(storeId)
    } catch {
      tellFailure(failure)
    }
    // Reached after success and failure alike, since the catch does not throw. Left set, the id
    // would block every later toggle.
    setTogglingId(null)
  }

  const toggle = async ({ id, name, active }: FiledSubcategory) => {
    // Checked here as well as in `whileToggling`, so that no prompt opens while another change is
    // running.
    if (!storeId || togglingId) return
    // Switching off looks down the tree and switching on looks up it, the category included. An
    // active row with 2 active descendants opens the branch prompt with 2; an inactive row whose
    // parents are all active gives 0 and switches at once.
    const count = active
      ? countActiveDescendants(id, subcategories)
      : countInactiveAncestors(id, subcategories, categories)
    if (count > 0) {
      setPrompt({ about: active ? 'branch' : 'parents', id, name, count })
      return
    }
    await whileToggling(id, 'Failed to update subcategory status. Please try again.', async (store) => {
      const changed = await toggleSubcategoryActive(id, store)
      await merge(changed)
      // Worded from the backend's answer, not from the opposite of the row as it was shown.
      const state = changed.active ? 'active' : 'inactive'
      toast({ title: 'Subcategory Updated', description: `${name} is now ${state}` })
    })
  }

  const deactivateBranch = async ({ id, name, count }: Prompt) => {
    // Closing first takes the button away, so the same prompt cannot be confirmed again while the
    // request runs.
    setPrompt(null)
    await whileToggling(id, 'Failed to deactivate. Please try again.', async (store) => {
      await setSubcategoryActiveCascade(id, store, false)
      // The cascade changes descendants too, which merging a single row would miss.
      await reload()
      toast({
        title: 'Subcategory Deactivated',
        description: `${name} and ${count} nested ${subcategoryNoun(count)} were deactivated.`,
      })
    })
  }

  const activateParents = async ({ id, name }: Prompt) => {
    setPrompt(null)
    await whileToggling(id, 'Failed to activate. Please try again.', async (store) => {
      await activateSubcategoryWithAncestors(id, store)
      // The category itself may have been switched on, and `patch` only touches subcategories, so
      // both lists are read again.
      await reload()
      toast({ title: 'Activated', description: `${name} and its parent(s) are now active.` })
    })
  }

  /** What stands above a place in the tree allows an active subcategory there. */
  const isPlaceActive = (categoryId: string, parentId: string | null) =>
    categories.find(({ id }) => id === categoryId)?.active !== false &&
    subcategories.find(({ id }) => id === parentId)?.active !== false

  /** Throws what went wrong, once it has told of it. */
  const create = async (values: SubcategoryValues) => {
    if (!storeId) return
    try {
      // Only an explicit false blocks activation: a null parent, or an id not found in the lists,
      // counts as active. Under an inactive parent the new row starts inactive.
      const active = isPlaceActive(values.category_id, values.parent_id)
      const created = await createSubcategory({ ...values, active }, storeId)
      // The backend may answer with a row that the list already holds. This check decides only the
      // wording of the toast.
      const isKnown = subcategories.some(({ id }) => id === created.id)
      // Looks at the cached list itself, so that an id already there is replaced in its position
      // and not listed twice.
      await patch((list) =>
        list.some(({ id }) => id === created.id)
          ? list.map((one) => (one.id === created.id ? created : one))
          : [...list, created],
      )
      if (isKnown) {
        const description = `"${created.name}" stands in this category already. Nothing was changed.`
        toast({ title: 'Already there', description })
      } else toast({ title: 'Success', description: `Subcategory "${created.name}" has been created.` })
    } catch (error) {
      tellFailure('Failed to create subcategory. Please try again.')
      throw error
    }
  }

  const update = async (before: FiledSubcategory, values: SubcategoryValues) => {
    if (!storeId) return
    try {
      // A missing description is sent as null, so that emptying the field clears the stored text.
      const changes = { ...values, description: values.description ?? null }
      const changed = await updateSubcategory(before.id, changes, storeId)
      const { name, active } = changed
      // An edit can also move the row. An active one that now stands under an inactive category or
      // parent is switched off together with everything below it, which keeps active rows out from
      // under inactive ones.
      if (active && !isPlaceActive(values.category_id, values.parent_id)) {
        await setSubcategoryActiveCascade(before.id, storeId, false)
        await reload()
        toast({
          title: 'Moved under an inactive parent',
          description: `${name} was set inactive to match its parent. Re-activate the parent to bring it back.`,
        })
        // Ends here because the reload has already brought the new state and the toast above
        // replaces the plain success message.
        return
      }
      // Everything below moved along to another category.
      if (changed.category_id === before.category_id) await merge(changed)
      else await reload()
      toast({ title: 'Success', description: `Subcategory "${name}" has been updated.` })
    } catch (error) {
      tellFailure(
        isNameTaken(error)
          ? 'The category already has a subcategory with this name, or with the name of one nested under it.'
          : 'Failed to update subcategory. Please try again.',
      )
      // Thrown again so that the caller learns that the save failed and can react to it.
      throw error
    }
  }

  const remove = async ({ id, name }: FiledSubcategory) => {
    if (!storeId) return
    try {
      // Read before the question, because the message states how many products are concerned.
      const products = await getSubcategoryProductCount(id, storeId)
      // Direct children only; deeper levels keep their own parent and are not counted.
      const children = subcategories.filter(({ parent_id }) => parent_id === id).length
      const isSure = await confirm({
        title: `Delete "${name}"?`,
        message: deletionMessage(products, children),
        confirmLabel: 'Delete',
        tone: 'danger',
      })
      // A refusal leaves without a toast, and nothing has been changed by then.
      if (!isSure) return
      await deleteSubcategory(id, storeId)
      // Mirrors the deletion in the cache: with B under A and C under B, deleting A lifts B to the
      // top level, while C stays under B.
      await patch((list) =>
        list
          .filter((one) => one.id !== id)
          .map((one) => (one.parent_id === id ? { ...one, parent_id: null } : one)),
      )
      toast({ title: 'Success', description: `Subcategory "${name}" has been deleted.` })
    } catch {
      tellFailure('Failed to delete subcategory. Please try again.')
    }
  }

  const uploadImage = async (file: File, subcategoryId: string) => {
    if (!storeId) return
    setUploadingId(subcategoryId)
    try {
      // The file goes up before the row is changed, so a failed upload leaves the row with its
      // former image.
      const image = await uploadAsChosen(file, { storeId, subcategoryId })
      await merge(await updateSubcategory(subcategoryId, { image }, storeId))
      toast({ title: 'Image uploaded', description: 'Subcategory image uploaded successfully' })
    } catch (error) {
      // Shows the reason found in the error where there is one, under a title of its own.
      tellFailure(reasonOf(error, 'Unable to upload image'), 'Upload failed')
    }
    // Clears the mark after a failure too, as the catch above does not throw.
    setUploadingId(null)
  }
  const { choose: chooseImage, chooser } = useFileChooser('image/*', uploadImage)

  const removeImage = async (subcategoryId: string) => {
    if (!storeId) return
    try {
      await merge(await updateSubcategory(subcategoryId, { image: null }, storeId))
      toast({ title: 'Image removed', description: 'Subcategory image removed successfully' })
    } catch (error) {
      tellFailure(reasonOf(error, 'Unable to remove image'))
    }
  }

  // One dialog serves both questions. `about` selects the text and the action, and the prompt
  // itself is handed to that action, so closing it first loses nothing.
  const promptDialog = prompt && (
    <TaxonomyNoticeDialog
      open
      onClose={() => setPrompt(null)}
      {...(prompt.about === 'branch'
        ? {
            title: 'Deactivate subcategory?',
            message: (
              <>
                Deactivating <Emphasis>{prompt.name}</Emphasis> will also deactivate its{' '}
                <Emphasis>{prompt.count}</Emphasis>
                {` nested ${subcategoryNoun(prompt.count)}, so the whole branch turns off together.`}
              </>
            ),
            actions: [
              { label: 'Cancel', onClick: () => setPrompt(null) },
              { label: 'Deactivate branch', variant: 'danger', onClick: () => deactivateBranch(prompt) },
            ],
          }
        : {
            tone: 'info',
            title: 'Parent is inactive',
            message: (
              <>
                <Emphasis>{prompt.name}</Emphasis> sits under <Emphasis>{prompt.count}</Emphasis>
                {` inactive ${prompt.count === 1 ? 'parent' : 'parents'}. An active subcategory can't live under an inactive parent — activate the parent(s) too, or keep this one inactive for now.`}
              </>
            ),
            actions: [
              { label: 'Keep inactive', onClick: () => setPrompt(null) },
              { label: 'Activate parent(s) too', variant: 'primary', onClick: () => activateParents(prompt) },
            ],
          })}
    />
  )
  return {
    togglingId,
    uploadingId,
    toggle,
    create,
    update,
    remove,
    chooseImage,
    removeImage,
    dialogs: (
      <>
        {promptDialog}
        {confirmDialog}
        {chooser}
      </>
    ),
  }
}
