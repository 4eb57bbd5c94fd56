/*
 * Shows a small dialog that creates a collection type or edits an existing one, and hands the
 * saved type to the caller if it asks for it. The form's checked values go straight to the
 * mutation, which chooses between creating and updating by whether a type was passed in.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type CollectionType,
  createCollectionType,
  updateCollectionType,
} from '@/services/receivables/collection-types'
import { editedFields } from '@/shared/forms/edited-fields'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'

const typeSchema = z.object({ name: requiredText('Name is required'), description: optionalText() })

interface Props {
  /** The one to edit; a new one without it. */
  collectionType?: CollectionType
  /**
   * Passing this also silences the success toast and changes the wording of the error.
   */
  onSaved?: (saved: CollectionType) => void
  onClose: () => void
}

export function CollectionTypeFormModal({ collectionType, onSaved, onClose }: Props) {
  // `newId` is passed, not called, so React runs it once on mount. Repeated attempts to create
  // then share one id; an update uses the type's own.
  const [id] = useState(newId)
  const save = useStoreMutation({
    // An update sends what `editedFields` makes of the new values and the type as it was opened; a
    // new type is sent whole, with its id and store.
    mutationFn: (store_id, values: z.output<typeof typeSchema>) =>
      collectionType
        ? updateCollectionType(collectionType.id, editedFields(values, collectionType), store_id)
        : createCollectionType({ ...values, id, store_id }),
    invalidates: [['collection-types']],
    // With `onSaved` this gives false instead of a message, since the caller reacts to the new
    // type itself.
    successToast: ({ name }) => !onSaved && `Collection type "${name}" saved`,
    errorToast: `Failed to ${collectionType ? 'update' : onSaved ? 'create' : 'add'} collection type. Please try again.`,
    onSuccess: onSaved,
    onClose,
  })
  const form = useZodForm({
    schema: typeSchema,
    defaultValues: { name: collectionType?.name ?? '', description: collectionType?.description ?? '' },
    onSubmit: save.mutateAsync,
  })
  return (
    <FormDialog
      form={form}
      size="sm"
      title={collectionType ? 'Edit Collection Type' : 'Add New Collection Type'}
      submitLabel={collectionType ? 'Update Type' : 'Add Type'}
      onClose={onClose}
    >
      <TextField form={form} name="name" label="Name" placeholder="Enter collection type name" />
      <TextareaField
        form={form}
        name="description"
        label="Description"
        rows={3}
        placeholder="Enter description (optional)"
      />
    </FormDialog>
  )
}
