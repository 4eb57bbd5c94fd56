/*
 * Gives the collections list its row actions and the dialogs they open. Editing first loads the
 * collection with its lines, while recording a payment or generating an invoice only puts the row
 * into state; in each case a modal shows as long as its data is set. Writing off and deleting ask
 * first and then run a mutation that invalidates the list. One confirm dialog serves both,
 * including the second question that a delete may need.
 */
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type Collection,
  deleteCollection,
  getCollectionById,
  getCollectionWithItems,
  writeOffCollection,
} from '@/services/receivables/receivables-service'
import { useStoreToday } from '@/services/reports/use-store-today'
import type { ConfirmOptions } from '@/ui/confirm-dialog'
import { deleteQuestion, useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CollectionFormModal } from './editor/collection-form-modal'
import { GenerateInvoiceModal } from './invoice/generate-invoice-modal'
import { RecordPaymentModal } from './record-payment-modal'
import { refusalToast } from './refusal-toast'

/**
 * Words the question by what deleting does to the books. The order of the cases matters: a
 * written-off collection with payments gets the written-off question, and one with payments never
 * reaches the check of its month.
 */
function deletionQuestion(row: Collection, unpaid: string, today: string): ConfirmOptions {
  if (row.status === 'written_off') {
    return { ...deleteQuestion('', { noun: 'collection' }), title: 'Delete written-off collection?' }
  }
  if (row.amount_paid > 0) {
    const payment = row.has_items
      ? 'The sale stays in your books: if the customer gets money back, or never paid this, record it under Returns instead.'
      : 'What was paid stays in your books: if you gave it back, or entered it by mistake, debit Sales Revenue and credit Cash or Bank with it by a journal entry.'
    const effect = `This will reverse ${unpaid} from revenue. ${payment}`
    return { ...deleteQuestion('', { effect }), title: 'Delete collection with payments?' }
  }
  // Compares text: the first seven characters of today are its year and month. A date within this
  // month begins with them but is longer, so it sorts after them, and only a date of an earlier
  // month counts as smaller. A missing issue date is taken as today, which gives false.
  const isOfEarlierMonth = (row.issue_date ?? today) < today.slice(0, 7)
  // The books reverse it today, and move its revenue only with its issue date.
  const effect =
    isOfEarlierMonth && !row.has_items
      ? `This will take ${unpaid} off this month’s revenue. If it was entered by mistake, change its issue date to today first, or the month of its issue keeps that revenue.`
      : undefined
  return deleteQuestion('this collection', { noun: 'collection', effect })
}

/** The row actions of the collections list. Render `dialogs` once. */
export function useCollectionActions() {
  const { formatPrice } = useCurrency()
  const { confirm, dialog } = useConfirmDialog()
  const today = useStoreToday()
  const mayDelete = (row: Collection) => confirm(deletionQuestion(row, formatPrice(row.balance), today))
  // Holds the whole row, not just a flag, because the modal needs it; null means closed.
  const [paying, setPaying] = useState<Collection | null>(null)
  const [invoicing, setInvoicing] = useState<Collection | null>(null)

  // The editor never opens without the lines, since saving would then remove them.
  const opening = useStoreMutation({
    mutationFn: getCollectionWithItems,
    errorToast: 'Failed to load data. Please try again.',
  })
  // A store mutation passes the store first, while the service takes the id first, so the
  // arguments are swapped here.
  const writingOff = useStoreMutation({
    mutationFn: (storeId, id: string) => writeOffCollection(id, storeId),
    invalidates: [['collections']],
    errorToast: refusalToast('Failed to write off collection. Please try again.'),
  })
  // Takes the row as the user saw it and reads it again before deleting. If 0 was paid in the list
  // and 50 is paid now, the question is asked once more with the fresh row and balance. Declining
  // then ends the mutation without deleting, and the list is still refreshed, which brings the new
  // payment into view.
  const deleting = useStoreMutation({
    mutationFn: async (storeId, { id, amount_paid }: Collection) => {
      const row = await getCollectionById(id, storeId)
      // A colleague has recorded a payment, which the books would keep unmentioned.
      if (row.amount_paid === amount_paid || (await mayDelete(row))) await deleteCollection(id, storeId)
    },
    invalidates: [['collections']],
    errorToast: 'Failed to delete collection. Please try again.',
  })

  return {
    mayChange: usePermissions().mayDo('change_receivables'),
    openingId: opening.pendingInput,
    writingOffId: writingOff.pendingInput,
    deletingId: deleting.pendingInput?.id,
    recordPayment: setPaying,
    generateInvoice: setInvoicing,
    // Only starts the loading. The editor appears once opening.data is there, and closing it
    // resets the mutation, which clears that data.
    edit: (row: Collection) => opening.mutate(row.id),
    // The message about stock is added only for a collection with items; otherwise `message` is
    // falsy and the title stands alone.
    async writeOff(row: Collection) {
      const title = `Write off ${formatPrice(row.balance)} as bad debt?`
      const message =
        row.has_items &&
        'Goods that the customer has still count as your stock: lower it by them under Inventory.'
      if (await confirm({ title, message, confirmLabel: 'Write off', tone: 'danger', undo: null })) {
        writingOff.mutate(row.id)
      }
    },
    // Asks with the row from the list; the mutation asks again only if the amount paid has changed
    // since.
    async remove(row: Collection) {
      if (await mayDelete(row)) deleting.mutate(row)
    },
    dialogs: (
      <>
        {dialog}
        {opening.data && <CollectionFormModal collection={opening.data} onClose={opening.reset} />}
        {paying && <RecordPaymentModal collection={paying} onClose={() => setPaying(null)} />}
        {invoicing && <GenerateInvoiceModal collection={invoicing} onClose={() => setInvoicing(null)} />}
      </>
    ),
  }
}

export type CollectionActions = ReturnType<typeof useCollectionActions>
