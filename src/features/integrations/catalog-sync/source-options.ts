/*
 * Holds the choices and field schemas shared by the source dialogs. Select values are strings,
 * which is why the cadences are written as such and cadence converts them.
 */
import * as z from 'zod'

export const DEFAULT_CATEGORY = 'General'

export const FEED_FORMATS = [
  { value: 'json', label: 'JSON' },
  { value: 'xml', label: 'XML' },
  { value: 'csv', label: 'CSV' },
  { value: 'google_xml', label: 'Google Merchant XML' },
]

export const SYNC_CADENCES = [
  { value: '3', label: 'Every 3 hours' },
  { value: '6', label: 'Every 6 hours' },
  { value: '12', label: 'Every 12 hours' },
  { value: '24', label: 'Once a day' },
]

export const UPDATE_STRATEGIES = [
  {
    value: 'upsert_by_sku',
    label: 'Update & create',
    hint: 'Existing SKUs are updated; new SKUs are created, and so are products that you deleted here.',
  },
  { value: 'create_only', label: 'Create only', hint: 'Skip products whose SKU already exists.' },
]

export const feedAddress = (message: string) =>
  z
    .string()
    .trim()
    .regex(/^https?:\/\/./i, message)
export const cadence = z.string().transform(Number)
