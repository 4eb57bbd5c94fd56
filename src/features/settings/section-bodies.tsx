import { type ComponentType, Suspense } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { loadable } from '@/foundation/runtime/load-page'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { SectionSkeleton } from './section-skeleton'

const { MANAGE_SETTINGS } = PERMISSIONS
const PAYMENT_EDITORS = [MANAGE_SETTINGS, 'manage_payment_providers']

/** A section that is loaded on demand. With `editableWith`, it is read-only for those who hold none of them. */
function section(load: () => Promise<ComponentType>, editableWith?: string[]): ComponentType {
  const Body = loadable(async () => ({ default: await load() }))
  return () => (
    <Suspense fallback={<SectionSkeleton cards={2} />}>
      {editableWith ? (
        <ReadOnlyWithout permissions={editableWith}>
          <Body />
        </ReadOnlyWithout>
      ) : (
        <Body />
      )}
    </Suspense>
  )
}

/** One line a section, by its id in `SETTINGS_TABS`, in alphabetical order. */
// biome-ignore format: single lines merge without conflicts.
export const SECTION_BODIES: Record<string, ComponentType> = {
  'custom-fields': section(async () => (await import('./custom-fields/custom-fields-settings')).CustomFieldsSettings),
  'data-export': section(async () => (await import('./export/data-export-settings-tab')).DataExportSettingsTab),
  earnings: section(async () => (await import('./earnings/marketplace-earnings-tab')).MarketplaceEarningsTab),
  general: section(async () => (await import('./general/general-section')).GeneralSection),
  notifications: section(async () => (await import('./notifications/notification-preferences-tab')).NotificationPreferencesTab),
  onboarding: section(async () => (await import('./onboarding/marketplace-onboarding-tab')).MarketplaceOnboardingTab),
  payment: section(async () => (await import('./payment/payment-settings-tab')).PaymentSettingsTab, PAYMENT_EDITORS),
  printer: section(async () => (await import('./printer/printer-settings-tab')).PrinterSettingsTab),
  support: section(async () => (await import('./support/support-section')).SupportSection),
  tax: section(async () => (await import('./tax/tax-settings-tab')).TaxSettingsTab, [MANAGE_SETTINGS]),
  webhooks: section(async () => (await import('./webhooks/webhooks-settings-tab')).WebhooksSettingsTab),
  workflows: section(async () => (await import('./workflows/workflows-settings-tab')).WorkflowsSettingsTab),
}
