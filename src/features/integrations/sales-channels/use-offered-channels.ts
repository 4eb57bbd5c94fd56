import { CHANNEL_APPS, SALES_CHANNELS } from '@/services/integrations/sales-channels'
import { useHiddenProviders } from '@/services/integrations/use-hidden-providers'

/** The channels, without those that the store's agency doesn't offer. */
export function useOfferedChannels() {
  const hidden = useHiddenProviders()
  return SALES_CHANNELS.filter(({ value }) => !hidden.includes(CHANNEL_APPS[value]))
}
