/*
 * Holds the list of settings sections and decides which of them a person gets to see. One
 * predicate carries the rules; the filtered list and the tabs are both built on it, so a rule
 * changed there reaches both.
 */
import type { NavTab } from '@/shared/navigation/nav-group'

export const SETTINGS_SECTION_GROUPS = ['Account & billing', 'Store', 'Automation', 'Help & data'] as const

export interface SettingsSection {
  /** What follows `/settings/` in its path. */
  id: string
  name: string
  /**
   * Limited to the group names above, so a misspelt group fails the type check.
   */
  group: (typeof SETTINGS_SECTION_GROUPS)[number]
}

/**
 * The order here is the order of the tabs. A group's entries need not be adjacent: Custom Fields
 * belongs to Store but follows Webhooks.
 */
export const SETTINGS_SECTIONS: SettingsSection[] = [
  { id: 'general', name: 'General', group: 'Account & billing' },
  { id: 'earnings', name: 'Earnings', group: 'Account & billing' },
  { id: 'onboarding', name: 'Onboarding', group: 'Account & billing' },
  { id: 'notifications', name: 'Notifications', group: 'Store' },
  { id: 'payment', name: 'Payment', group: 'Store' },
  { id: 'tax', name: 'Tax', group: 'Store' },
  { id: 'printer', name: 'Printer', group: 'Store' },
  { id: 'workflows', name: 'Workflows', group: 'Automation' },
  { id: 'webhooks', name: 'Webhooks', group: 'Automation' },
  { id: 'custom-fields', name: 'Custom Fields', group: 'Store' },
  { id: 'support', name: 'Support', group: 'Help & data' },
  { id: 'data-export', name: 'Data Export', group: 'Help & data' },
]

export interface SettingsContext {
  /** The signed-in person owns the open store. */
  isOwner: boolean
  marketplaceEnabled: boolean
  /** The operator pays sellers out, also what is left after the marketplace has ended. */
  hasPayouts: boolean
}

export function isSettingsSectionVisible(
  sectionId: string,
  { isOwner, marketplaceEnabled, hasPayouts }: SettingsContext,
): boolean {
  // With the marketplace off but payouts still due, an owner keeps this section; anyone else
  // doesn't see it either way.
  if (sectionId === 'earnings') return (marketplaceEnabled || hasPayouts) && isOwner
  if (sectionId === 'onboarding') return marketplaceEnabled && isOwner
  // Every id without a rule of its own counts as visible, so this doesn't tell whether a section
  // exists.
  return sectionId !== 'data-export' || isOwner
}

export function getVisibleSettingsSections(context: SettingsContext): SettingsSection[] {
  return SETTINGS_SECTIONS.filter(({ id }) => isSettingsSectionVisible(id, context))
}

/**
 * The tax section, for example, becomes `{ name: 'Tax', to: '/settings/tax' }`.
 */
export const settingsTabs = (context: SettingsContext): NavTab[] =>
  getVisibleSettingsSections(context).map(({ id, name }) => ({ name, to: `/settings/${id}` }))
