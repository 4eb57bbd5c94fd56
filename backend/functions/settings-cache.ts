import { type EdgeFunction, HttpError, requireUserId } from '../server/edge-function.ts'
import { isUuid } from '../server/uuid.ts'

/** A store's payment settings for its people, references to stored credentials included, the credentials never. */
const settingsCache: EdgeFunction = async (call) => {
  requireUserId(call)
  const { storeId, mode } = call.body
  const [member] = isUuid(storeId)
    ? await call.asCaller((inside) => inside.query<{ may: boolean }>('select app.may($1) as may', [storeId]))
    : []
  if (!member?.may) throw new HttpError('forbidden', 'You do not belong to this store.', 403)
  // The row is read each time, so there is no copy to refresh.
  if (mode === 'refresh') return {}
  const [settings] = await call.backend.database.query<{ row: unknown }>(
    `select to_jsonb(s) || jsonb_build_object('mpesa_callback_url', coalesce(mpesa_callback_url, $2)) as row
     from payment_settings s where store_id = $1`,
    [storeId, `${call.backend.settings.publicUrl}/functions/v1/mpesa-callback`],
  )
  return { data: settings?.row ?? null }
}

export default settingsCache
