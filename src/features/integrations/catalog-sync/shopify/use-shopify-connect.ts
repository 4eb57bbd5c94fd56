/*
 * Starts the Shopify consent for a new source or an existing one, with shared pending state and
 * error toast. The form gets mutateAsync, whose promise it can wait for; reconnect uses mutate, so
 * a button can call it without handling a rejection.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { IngestionSource } from '../catalog-sync-service'
import { DEFAULT_CATEGORY } from '../source-options'
import { startShopifyConnect } from './shopify-service'

export function useShopifyConnect() {
  const { mutate, mutateAsync, isPending } = useStoreMutation({
    mutationFn: startShopifyConnect,
    // A message such as "Shopify is not configured" is shown as a neutral notice, since trying
    // again wouldn't help the user.
    errorToast: ({ message }) =>
      /not (configured|set up|offered)/i.test(message)
        ? {
            variant: 'default',
            title: 'Not available yet',
            description: "Shopify import isn't available yet on this deployment.",
          }
        : 'Error',
  })
  // Takes the shop from the source's feed_url. Missing settings fall back to General and 24 hours,
  // the same defaults as in the connect form.
  const reconnect = (source: IngestionSource) =>
    mutate({
      shop: source.feed_url ?? '',
      default_category: source.field_mapping?.default_category ?? DEFAULT_CATEGORY,
      sync_frequency_hours: source.sync_frequency_hours ?? 24,
    })
  return { connect: mutateAsync, reconnect, isPending }
}
