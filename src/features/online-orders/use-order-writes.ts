/*
 * Bundles the writes on an order: changing it, adding a note and preparing a message to its
 * customer. An update sends the order as the caller saw it along with the changes. If it is
 * refused because the order has changed, the error handler reads it again and passes it to
 * `onOutdated`, so the caller can repeat the attempt on current data. The rule in isSavedForOthers
 * is used here when picking a saved message and is returned for the composer.
 */
import { useQueryClient } from '@tanstack/react-query'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { fillOrderNoteTemplate } from '@/services/online-orders/note-tokens'
import {
  type OnlineOrder,
  OnlineOrdersService,
  type OrderChanges,
} from '@/services/online-orders/online-orders-service'
import {
  addOrderStatusNote,
  ensureOrderThread,
  resolveOrderStatusPreset,
} from '@/services/online-orders/order-notes-service'
import { refreshProductCatalog } from '@/services/products/product-catalog'

const WRITE_FAILED = 'Failed to update the order. Please try again.'

/**
 * Shared by message preparation, the composer and note saving, so a token gets the same value in
 * all three.
 */
export const noteTokens = ({ customer_name, order_number }: OnlineOrder, storeName: string | null) => ({
  customer_name,
  order_number,
  store_name: storeName,
})

/** `onOutdated` gets an order that was changed meanwhile as it is now, unless it was called off. */
export function useOrderWrites(onOutdated: (current: OnlineOrder) => void) {
  const storeId = useStoreId()
  const { store, storeName } = useCurrentStore()
  const queryClient = useQueryClient()

  /** Where a store delivers, its saved message for "Shipped" would have who collects an order wait at home. */
  const isSavedForOthers = ({ fulfillment_method }: OnlineOrder, status: string | null | undefined) =>
    status === 'shipped' &&
    fulfillment_method === 'pickup' &&
    store?.allow_delivery !== false &&
    store?.latitude != null

  const write = useStoreMutation({
    mutationFn: async (storeId, { order, changes }: { order: OnlineOrder; changes: OrderChanges }) => {
      // An empty result is turned into an error; otherwise the success toast would announce an
      // update that found no order.
      const updatedOrder = await OnlineOrdersService.update(order.id, changes, storeId, order)
      if (!updatedOrder) throw new Error('Order not found')
      // Awaited, so the mutation doesn't count as finished, and its toast doesn't appear, before
      // the catalog has been refreshed.
      await refreshProductCatalog(storeId)
    },
    invalidates: [['online-orders'], ['refunds'], ['products'], ['variant-units'], ['returns']],
    successToast: (_, { order }) => `Order ${order.order_number} updated.`,
    errorToast: (error) => {
      const { code, message } = normalizeBackendError(error)
      // What follows the prefix is kept from the colon on: "insufficient_stock: Blue mug" becomes
      // "Not enough stock: Blue mug." Below, P0001 and 42501 are PostgreSQL's codes for a raised
      // exception and for missing privileges.
      if (message.startsWith('insufficient_stock'))
        return { title: WRITE_FAILED, description: `Not enough stock${message.slice(message.indexOf(':'))}.` }
      // A refusal says why, and would be repeated.
      return code === 'P0001' || code === '42501'
        ? { title: 'The order was not changed', description: message }
        : { title: WRITE_FAILED }
    },
    onError: async ({ message }, { order }) => {
      // Runs after any failure, since the orders on screen may be out of date. It isn't awaited,
      // so the check below doesn't wait for the refetch.
      void queryClient.invalidateQueries({ queryKey: [storeId, 'online-orders'] })
      if (!message.startsWith('This order has changed')) return
      // Otherwise the open composer would be refused again, and the typed note lost. But nobody is to ship an order that
      // was called off by trying again.
      const current = await OnlineOrdersService.getById(order.id, storeId).catch(() => null)
      // If the order can't be read again, `onOutdated` isn't called and the composer keeps its
      // copy along with the typed note.
      if (!current || current.order_status === 'cancelled' || current.payment_status === 'refunded') return
      onOutdated(current)
    },
  })

  const addNote = useStoreMutation({
    mutationFn: addOrderStatusNote,
    invalidates: [['order-notes'], ['messaging']],
    // An internal note is recognised first. For a visible one, `messaged_at` decides whether the
    // toast says it was sent or merely shown on the order.
    successToast: ({ is_customer_visible, messaged_at }) => {
      if (!is_customer_visible) return 'Internal note saved'
      return messaged_at ? 'Note saved and sent to the customer' : 'Note saved and shown on their order'
    },
    errorToast: { title: 'Could not save the note' },
  })

  const prepareMessage = useStoreMutation({
    // Looks for a saved message only if the order has a status and that status's message would
    // suit it; the `&&` chain stops before the request otherwise. Without a result the greeting is
    // used.
    mutationFn: async (storeId, order: OnlineOrder) => {
      const preset =
        order.order_status &&
        !isSavedForOthers(order, order.order_status) &&
        (await resolveOrderStatusPreset(storeId, order.id, order.order_status))
      // Takes the first word of the name: " Ana Maria " gives "Hi Ana, about your order ...". A
      // missing or blank name yields nothing usable and becomes "there".
      const greeting = `Hi ${order.customer_name?.trim().split(' ')[0] || 'there'}, about your order ${order.order_number}: `
      return {
        text: preset ? fillOrderNoteTemplate(preset.body, noteTokens(order, storeName)) : greeting,
        threadId: await ensureOrderThread(storeId, order.id),
      }
    },
    invalidates: [['messaging']],
  })

  return { write, addNote, prepareMessage, isSavedForOthers }
}
