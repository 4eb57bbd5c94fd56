/*
 * Keeps the promotion editor and the delete confirmation in one hook, so the create action, the
 * row actions and the dialogs share the same state. Setting `editor` mounts the form; submitting
 * sends its id and promotion along with the form values to the save mutation, and success clears
 * it again.
 */
import { useState } from 'react'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { deletePromotion, type Promotion } from '@/services/marketing/promotions-service'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { MARKETING_KEYS, savePromotion } from '../marketing-service'
import { PromotionFormModal } from './promotion-form-modal'

/** Creating, editing and deleting promotions. Render `dialogs` once. */
export function usePromotionActions() {
  const [editor, setEditor] = useState<{ id: string; promotion: Promotion | null } | null>(null)
  const { confirmDelete, dialog } = useConfirmDialog()

  const save = useStoreMutation({
    mutationFn: savePromotion,
    invalidates: MARKETING_KEYS,
    // Closes only the editor that was saved: if A is still saving when the user closes it and
    // opens B, the ids differ and B stays open.
    onSuccess: (_, { id }) => setEditor((open) => (open?.id === id ? null : open)),
    errorToast: 'Could not save promotion',
  })

  const remove = useStoreMutation({
    mutationFn: (storeId, id: string) => deletePromotion(id, storeId),
    invalidates: MARKETING_KEYS,
    successToast: 'Promotion deleted',
    errorToast: 'Could not delete promotion',
  })

  const askToDelete = async ({ id, name }: Promotion) => {
    const effect = 'Its offer ends and its figures leave your reports.'
    if (await confirmDelete(`"${name}"`, { noun: 'promotion', effect })) remove.mutate(id)
  }

  return {
    // The id is made when the form opens, so a second submit after a failed save sends the same
    // id.
    create: () => setEditor({ id: newId(), promotion: null }),
    rowActions: {
      onEdit: (promotion: Promotion) => setEditor({ id: promotion.id, promotion }),
      onDelete: askToDelete,
      deletingId: remove.pendingInput,
    },
    dialogs: (
      <>
        {dialog}
        {editor && (
          <PromotionFormModal
            promotion={editor.promotion}
            onSubmit={(values) => save.mutateAsync({ ...editor, values })}
            onClose={() => setEditor(null)}
          />
        )}
      </>
    ),
  }
}
