import { FormSkeleton } from '@/ui/form-skeleton'
import { FinishingBanner } from '../finishing-banner'
import type { SectionProps } from '../section-props'
import { useIntegrationSettings } from '../use-integration-settings'
import { isReturningFrom } from '../use-oauth-return'
import { QuickBooksCard } from './quickbooks-card'

export default function AccountingSection({ storeId, oauth }: SectionProps) {
  const { quickbooks, isLoaded, error } = useIntegrationSettings()
  return (
    <>
      {oauth.finishing === 'quickbooks' && (
        <FinishingBanner>Finishing QuickBooks connection…</FinishingBanner>
      )}
      {isLoaded ? (
        <QuickBooksCard
          storeId={storeId}
          status={quickbooks}
          startsOpen={isReturningFrom('quickbooks', oauth)}
        />
      ) : (
        !error && <FormSkeleton />
      )}
    </>
  )
}
