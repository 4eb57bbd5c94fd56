import * as z from 'zod'
import type { Store } from '@/foundation/backend/records'
import { DEFAULT_STORE_TIME_ZONE } from '@/foundation/locale/default-time-zone'
import { requiredText } from '@/shared/forms/schemas'

export const storeDetailsSchema = z.object({
  store_name: requiredText('Give the store a name.'),
  phone: z.string().trim(),
  // The storefront links to whole addresses only. Some merchants give the name of a social account instead.
  website: z
    .string()
    .trim()
    .transform((typed) => (/^[^\s@:/]+\.[^\s@/]+(\/\S*)?$/.test(typed) ? `https://${typed}` : typed)),
  full_address: z.string().trim(),
  city: z.string().trim(),
  country: z.string(),
  currency: z.string(),
  timezone: z.string(),
})

export type StoreDetails = z.infer<typeof storeDetailsSchema>

export const toStoreDetails = (store: Store): StoreDetails => ({
  store_name: store.store_name,
  phone: store.phone ?? '',
  website: store.website ?? '',
  // Typed in several lines when the store was opened: an input of one line would run them together.
  full_address: (store.full_address || store.address || '').replace(/\s*\n\s*/g, ', '),
  city: store.city ?? '',
  country: store.country ?? '',
  currency: store.currency || 'KES',
  timezone: store.timezone || DEFAULT_STORE_TIME_ZONE,
})
