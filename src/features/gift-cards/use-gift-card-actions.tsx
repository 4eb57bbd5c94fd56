import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { isEmailAddress } from '@/foundation/text/email'
import { deleteGiftCard, restoreGiftCard } from '@/services/marketing/gift-card-deletion'
import { type GiftCard, updateGiftCard } from '@/services/marketing/gift-cards-service'
import { toast } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { GiftCardFormModal } from './form/gift-card-form-modal'
import type { ShownGiftCard } from './gift-card-queries'
import { GiftCardEmailDialog } from './sharing/gift-card-email-dialog'
import { GiftCardPrintDialog } from './sharing/gift-card-print-dialog'

type OpenDialog =
  | { kind: 'form'; card?: ShownGiftCard }
  | { kind: 'print'; card: ShownGiftCard }
  | { kind: 'email'; card: ShownGiftCard; recipient: string }

// A restored draft of the assistant is up for approval again.
const invalidates = [['gift-cards'], ['proposals']]

export function useGiftCardActions() {
  const [open, setOpen] = useState<OpenDialog>()
  const close = () => setOpen(undefined)
  const { formatPrice } = useCurrency()
  const { confirmDelete, dialog } = useConfirmDialog()
  const switchStatus = useStoreMutation({
    mutationFn: (storeId, { id, status }: GiftCard) =>
      updateGiftCard(id, { status: status === 'active' ? 'inactive' : 'active' }, storeId),
    invalidates,
    errorToast: 'Failed to update gift card',
  })
  const remove = useStoreMutation({
    mutationFn: (storeId, id: string) => deleteGiftCard(id, storeId),
    invalidates,
    errorToast: 'Failed to delete gift card',
  })
  const restore = useStoreMutation({
    mutationFn: (storeId, id: string) => restoreGiftCard(id, storeId),
    invalidates,
    errorToast: 'Failed to restore gift card',
  })

  const email = (card: ShownGiftCard) => {
    const recipient = (card.customers?.email || card.issued_to || '').trim()
    if (isEmailAddress(recipient)) return setOpen({ kind: 'email', card, recipient })
    toast({
      variant: 'warning',
      title:
        'Cannot email gift card: no recipient email on file. Add a customer with an email, or set the recipient email in the "Issued to" field.',
    })
  }

  return {
    mayIssue: usePermissions().mayDo('issue_gift_cards'),
    issue: () => setOpen({ kind: 'form' }),
    edit: (card: ShownGiftCard) => setOpen({ kind: 'form', card }),
    print: (card: ShownGiftCard) => setOpen({ kind: 'print', card }),
    email,
    switchStatus: switchStatus.mutate,
    remove: async ({ id, code, balance, status }: GiftCard) => {
      const effect =
        balance > 0 && status !== 'draft'
          ? `The ${formatPrice(balance)} on it can no longer be spent. If you pay it back, debit Marketing Expense by a journal entry, and credit Cash or Bank.`
          : undefined
      if (await confirmDelete(`gift card "${code}"`, { noun: 'gift card', effect })) remove.mutate(id)
    },
    restore: restore.mutate,
    restoringId: restore.pendingInput,
    dialogs: (
      <>
        {open?.kind === 'form' && <GiftCardFormModal giftCard={open.card} onClose={close} />}
        {open?.kind === 'print' && <GiftCardPrintDialog giftCard={open.card} onClose={close} />}
        {open?.kind === 'email' && (
          <GiftCardEmailDialog giftCard={open.card} recipient={open.recipient} onClose={close} />
        )}
        {dialog}
      </>
    ),
  }
}

export type GiftCardActions = ReturnType<typeof useGiftCardActions>
