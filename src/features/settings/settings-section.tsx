import PageToCome from '@/shared/page-to-come'
import type { SettingsContext } from '@/shared/settings-sections'
import { Notice } from '@/ui/notice'
import { PaymentSettingsTab } from './payment/payment-settings-tab'
import { PrinterSettingsTab } from './printer/printer-settings-tab'
import { SETTINGS_TABS } from './settings-tabs'
import { TaxSettingsTab } from './tax/tax-settings-tab'

const BODIES: Record<string, () => React.ReactNode> = {
  payment: PaymentSettingsTab,
  printer: PrinterSettingsTab,
  tax: TaxSettingsTab,
}

const OWNERS_ONLY = ['earnings', 'onboarding', 'data-export']

export interface SettingsSectionProps extends SettingsContext {
  section: string
}

/** The body of one section; nothing for an address that names none. */
export function SettingsSection({ section, isOwner }: SettingsSectionProps) {
  if (OWNERS_ONLY.includes(section) && !isOwner) {
    return (
      <Notice title="For the store owner">Only the store owner can view and manage these settings.</Notice>
    )
  }
  const Body = Object.hasOwn(BODIES, section) ? BODIES[section] : undefined
  if (Body) return <Body />
  return SETTINGS_TABS.some(({ id }) => id === section) ? <PageToCome /> : null
}
