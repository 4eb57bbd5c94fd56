/*
 * Holds the catalogue of settings tabs and answers two questions about it: which tabs a person
 * sees, and which section an address names. Whether a tab is visible is decided by
 * isSettingsSectionVisible, so this list adds only words and icons. Both functions are pure.
 */
import {
  Bell,
  Building2,
  CreditCard,
  Database,
  HandCoins,
  Landmark,
  LifeBuoy,
  ListPlus,
  type LucideIcon,
  Percent,
  Printer,
  Webhook,
  Workflow,
} from 'lucide-react'
import {
  isSettingsSectionVisible,
  SETTINGS_SECTION_GROUPS,
  type SettingsContext,
  type SettingsSection,
} from '@/shared/navigation/settings-sections'

export interface SettingsTab extends SettingsSection {
  /** Shown where there is room: in the drop-down of narrow screens. */
  description: string
  /**
   * The component itself, not an element, so that each layout can give it its own size.
   */
  icon: LucideIcon
}

/**
 * Takes its arguments by position to keep the list below short. Four of them are strings, so the
 * compiler would not notice a swapped name and description.
 */
const tab = (
  group: SettingsSection['group'],
  id: string,
  name: string,
  description: string,
  icon: LucideIcon,
): SettingsTab => ({ group, id, name, description, icon })

/**
 * The order here is the order within a group; entries of one group need not stand together. The id
 * is also the part of the address and the key in SECTION_BODIES.
 */
export const SETTINGS_TABS: SettingsTab[] = [
  tab('Account & billing', 'general', 'General', 'Basic store settings and information', Building2),
  tab('Account & billing', 'earnings', 'Earnings', 'Marketplace sales and payouts', HandCoins),
  tab('Account & billing', 'onboarding', 'Onboarding', 'What you need to sell on the marketplace', Landmark),
  tab('Store', 'notifications', 'Notifications', 'Notification preferences', Bell),
  tab('Store', 'payment', 'Payment', 'Payment methods and gateways', CreditCard),
  tab('Store', 'printer', 'Printer', 'Receipt printer configuration', Printer),
  tab('Store', 'tax', 'Tax Configuration', 'Tax rates and calculation settings', Percent),
  tab(
    'Automation',
    'workflows',
    'Workflows',
    'Standing instructions the assistant keeps acting on',
    Workflow,
  ),
  tab(
    'Store',
    'custom-fields',
    'Custom Fields',
    'Track your own information on products, orders and customers',
    ListPlus,
  ),
  tab('Automation', 'webhooks', 'Webhooks', 'Outbound event notifications', Webhook),
  tab('Help & data', 'support', 'Support', 'Get help from our team and track your requests', LifeBuoy),
  tab('Help & data', 'data-export', 'Data Export', 'Export a copy of your store data (GDPR)', Database),
]

/** The sections that a person is offered, under their headings; a heading without any is left out. */
export function visibleSettingsGroups(context: SettingsContext): { group: string; tabs: SettingsTab[] }[] {
  // Filtering keeps the order, so Custom Fields comes after Tax Configuration in its group
  // although Workflows stands between them here.
  const visible = SETTINGS_TABS.filter(({ id }) => isSettingsSectionVisible(id, context))
  return SETTINGS_SECTION_GROUPS.map((group) => ({
    group,
    tabs: visible.filter((one) => one.group === group),
  })).filter(({ tabs }) => tabs.length > 0)
}

/** The base path of the settings that contain a path, and the section that it names. */
export function readSettingsPath(pathname: string): { prefix: string; section: string | null } {
  // Takes the shortest match, up to the first whole "settings" segment; the lookahead refuses
  // /settings-old. Without a match the prefix is /settings.
  const [prefix = '/settings'] = pathname.match(/^.*?\/settings(?=\/|$)/) ?? []
  // For /app/settings/tax the rest is "/tax", which splits into "" and "tax". For /settings/ the
  // second part is "", which becomes null like a missing one.
  return { prefix, section: pathname.slice(prefix.length).split('/')[1] || null }
}
