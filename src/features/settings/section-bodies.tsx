/*
 * Maps the id of a settings section to a component that fetches its code the first time it is
 * rendered. Each import sits inside a function, so loading this table pulls in none of the
 * sections, and a skeleton fills the place until the code has arrived.
 */
import { type ComponentType, Suspense } from 'react'
import { loadable } from '@/foundation/runtime/load-page'
import { SectionSkeleton } from './section-skeleton'

/** A section that is loaded on demand. */
function section(load: () => Promise<ComponentType>): ComponentType {
  // Created once for each section while the table is built, not during a render. A new Body on
  // each render would be a new component type to React, which would mount the section afresh and
  // lose its state. The sections use named exports, hence the wrapping into an object with a
  // default.
  const Body = loadable(async () => ({ default: await load() }))
  return () => (
    <Suspense fallback={<SectionSkeleton cards={2} />}>
      <Body />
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
  payment: section(async () => (await import('./payment/payment-settings-tab')).PaymentSettingsTab),
  printer: section(async () => (await import('./printer/printer-settings-tab')).PrinterSettingsTab),
  support: section(async () => (await import('./support/support-section')).SupportSection),
  tax: section(async () => (await import('./tax/tax-settings-tab')).TaxSettingsTab),
  webhooks: section(async () => (await import('./webhooks/webhooks-settings-tab')).WebhooksSettingsTab),
  workflows: section(async () => (await import('./workflows/workflows-settings-tab')).WorkflowsSettingsTab),
}
