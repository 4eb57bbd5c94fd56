/*
 * Lets the user pick the products of one collection and saves the picks as its member list. The
 * form holds a single value, the array of product ids, which starts from the collection as it was
 * opened and is replaced whole on each change in the picker. On submit, `mergedEdits` works out
 * what to store from the edit, the opened collection and a way to read the current one.
 */
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { ProductPicker } from '@/shared/products/product-picker'
import { Notice } from '@/ui/notice'
import {
  COLLECTION_KEYS,
  listProductCollections,
  type ProductCollection,
  saveCollectionMembers,
} from './collections-service'

const schema = z.object({ members: z.array(z.string()) })

export function CollectionMembersDialog({
  collection,
  onClose,
}: {
  collection: ProductCollection
  onClose: () => void
}) {
  const save = useStoreMutation({
    mutationFn: async (storeId, edited: { members: string[] }) => {
      // Passed as a function, so the list is fetched when `mergedEdits` calls it. If the
      // collection is no longer in the list, the copy that the dialog was opened with stands in
      // for it.
      const readAgain = async () =>
        (await listProductCollections(storeId)).find(({ id }) => id === collection.id) ?? collection
      const { members } = await mergedEdits(edited, collection, readAgain)
      // Without `members` in the result there is nothing to save and the call is skipped. An empty
      // array is truthy, so removing all products is still saved.
      if (members) await saveCollectionMembers(storeId, { id: collection.id, members })
    },
    invalidates: COLLECTION_KEYS,
    onClose,
    errorToast: 'Failed to save products',
  })
  const form = useZodForm({
    schema,
    defaultValues: { members: collection.members },
    onSubmit: save.mutateAsync,
  })
  // Any kind other than `newest` reads as best-selling, even when there are no rules at all. That
  // does no harm, as the text is used just in the notice for rules of type `auto`.
  const rule = collection.rules?.auto_kind === 'newest' ? 'newest products' : 'best-selling products'

  return (
    <FormDialog
      form={form}
      size="lg"
      title={`Manage products for: ${collection.name}`}
      submitLabel="Save products"
      cancelLabel="Close"
      onClose={onClose}
    >
      {collection.collection_type === 'featured_collections' && (
        <Notice>
          The first four of these products appear on your storefront as Featured. The first product you pick
          is shown first; reorder by removing and re-adding.
        </Notice>
      )}
      {collection.rules?.type === 'auto' && (
        <Notice tone="warning">
          {`This collection is currently automatically populated (${rule}). Saving picks here will override the rule and switch it to manual.`}
        </Notice>
      )}
      <ProductPicker
        onlineOnly
        value={form.watch('members')}
        onValueChange={(members) => form.setValue('members', members, { shouldDirty: true })}
      />
    </FormDialog>
  )
}
