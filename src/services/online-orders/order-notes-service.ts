/*
 * Manages the preset messages for order statuses, the notes on an order and the way into its
 * conversation. A composer looks up the preset that suits a change of status, lets the merchant
 * edit the text and saves it with addOrderStatusNote, where one backend call takes the note and
 * the wish to send it together. The functions set the store context before their query and throw
 * on a failure, except for the preset look-up, which logs a failed call.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { inStore } from '@/foundation/backend/production'
import type { NewRow, Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type OrderStatusNote = Row<'order_status_notes'>
export type OrderStatusNotePreset = Row<'order_status_note_presets'>
/**
 * The store is left out because the functions below add it from their own argument.
 */
export type PresetFields = Omit<NewRow<'order_status_note_presets'>, 'store_id'>

export interface OrderNoteInput {
  /** The idempotency key: a second save with it stores and sends nothing. */
  id: string
  orderId: string
  /** With its tokens filled. */
  body: string
  /**
   * The change of status that the note goes with. It is only recorded here: saving a note calls
   * nothing else that would move the order.
   */
  fromStatus?: string | null
  toStatus?: string | null
  isCustomerVisible?: boolean
  /**
   * Sent apart from isCustomerVisible; nothing on this side derives one from the other.
   */
  sendMessage?: boolean
  presetId?: string | null
}

/**
 * Caps presets and notes alike.
 */
const LIST_LIMIT = 200
const presets = () => backendClient.from('order_status_note_presets')

export async function listOrderStatusNotePresets(storeId: string): Promise<OrderStatusNotePreset[]> {
  await setStoreContext(storeId)
  return unwrap(
    await presets().select('*').match(inStore(storeId)).order('to_status').order('name').limit(LIST_LIMIT),
    'listOrderStatusNotePresets:',
  )
}

/**
 * The writes below don't touch the query cache, so a list on screen changes only once this key is
 * invalidated or read again.
 */
export const presetsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'order-presets'], queryFn: () => listOrderStatusNotePresets(storeId) })

/** Sent again with the same `id`, it changes the message that the first call made. */
export async function createOrderStatusNotePreset(storeId: string, fields: PresetFields) {
  await setStoreContext(storeId)
  // The store's fields are spread last and win over any of the same name. Without an `id` of its
  // own, a preset is inserted as a new row.
  const request = presets().upsert({ ...fields, ...inStore(storeId) })
  return unwrap(await request.select().single(), 'createOrderStatusNotePreset:')
}

export async function updateOrderStatusNotePreset(
  storeId: string,
  { id, ...changes }: Partial<PresetFields> & { id: string },
) {
  await setStoreContext(storeId)
  // The `id` was taken out of the changes above: it picks the row and isn't written.
  const request = presets().update(changes)
  // An `id` that this store doesn't have matches no row, and single() makes that an error instead
  // of a change that silently did nothing.
  return unwrap(
    await request
      .match({ id, ...inStore(storeId) })
      .select()
      .single(),
    'updateOrderStatusNotePreset:',
  )
}

export async function deleteOrderStatusNotePreset(storeId: string, id: string): Promise<void> {
  await setStoreContext(storeId)
  // No row is asked back, so deleting a preset that is already gone succeeds, unlike updating one.
  unwrap(
    await presets()
      .delete()
      .match({ id, ...inStore(storeId) }),
    'deleteOrderStatusNotePreset:',
  )
}

/** Null also when the look-up fails: the merchant can write the text without it. */
export async function resolveOrderStatusPreset(
  storeId: string,
  orderId: string,
  toStatus: string,
  fromStatus?: string | null,
): Promise<OrderStatusNotePreset | null> {
  await setStoreContext(storeId)
  // A null fromStatus becomes undefined, which JSON drops, so the parameter isn't sent at all.
  const { data, error } = await backendClient.rpc('resolve_order_status_preset', {
    p_order_id: orderId,
    p_to_status: toStatus,
    p_from_status: fromStatus ?? undefined,
  })
  if (error) console.error('resolveOrderStatusPreset:', error)
  // The function answers with a list. Its first row is the preset, and an empty list and a failed
  // call both end as null.
  return data?.[0] ?? null
}

/**
 * Both statuses are part of the key, so choosing another one in the composer looks up its own
 * preset.
 */
export const resolvedPresetQuery = (
  storeId: string,
  orderId: string,
  toStatus?: string,
  fromStatus?: string | null,
) =>
  queryOptions({
    queryKey: [storeId, 'order-preset-for', orderId, toStatus, fromStatus],
    // Without a status there is nothing to ask the backend. The answer is null because React Query
    // takes undefined for a failure.
    queryFn: () => (toStatus ? resolveOrderStatusPreset(storeId, orderId, toStatus, fromStatus) : null),
    // Looked up once for each opening of the composer.
    gcTime: 0,
    staleTime: Number.POSITIVE_INFINITY,
  })

/**
 * Newest first, so the limit cuts off the oldest: of 230 notes the latest 200 come.
 */
export async function listOrderStatusNotes(storeId: string, orderId: string): Promise<OrderStatusNote[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('order_status_notes')
      .select('*')
      .match({ order_id: orderId, ...inStore(storeId) })
      .order('created_at', { ascending: false })
      .limit(LIST_LIMIT),
    'listOrderStatusNotes:',
  )
}

export const orderNotesQuery = (storeId: string, orderId: string) =>
  queryOptions({
    queryKey: [storeId, 'order-notes', orderId],
    staleTime: 0,
    // With a staleTime of 0 the notes are read again whenever a view of them mounts.
    queryFn: () => listOrderStatusNotes(storeId, orderId),
  })

/** The note carries `messaged_at` only if it went into the order's conversation. */
export async function addOrderStatusNote(storeId: string, note: OrderNoteInput): Promise<OrderStatusNote> {
  await setStoreContext(storeId)
  // Optional fields left undefined are dropped from `p_note`, whereas a null is sent as null.
  return unwrap(
    await backendClient
      .rpc('add_order_status_note', {
        p_store_id: storeId,
        p_order_id: note.orderId,
        p_note_id: note.id,
        p_note: {
          body: note.body,
          from_status: note.fromStatus,
          to_status: note.toStatus,
          is_customer_visible: note.isCustomerVisible,
          send_message: note.sendMessage,
          preset_id: note.presetId,
        },
      })
      .single(),
    'addOrderStatusNote:',
  )
}

/** Null when the customer has neither a conversation nor an email address. */
export async function ensureOrderThread(storeId: string, orderId: string): Promise<string | null> {
  await setStoreContext(storeId)
  // Null is an ordinary answer that callers must handle; a failed call throws.
  return unwrap(
    await backendClient.rpc('ensure_order_thread', { p_store_id: storeId, p_order_id: orderId }),
    'ensureOrderThread:',
  )
}
