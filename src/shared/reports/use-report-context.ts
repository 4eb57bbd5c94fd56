/*
 * Gathers a store's name, time zone and price format through hooks, so that code such as
 * `ReportPdf.start` can take them as plain values.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { ReportContext } from '@/shared/reports/report-files'

export function useReportContext(): ReportContext {
  return {
    storeName: useCurrentStore().storeName,
    timeZone: useStoreTimezone(),
    formatPrice: useCurrency().formatPrice,
  }
}
