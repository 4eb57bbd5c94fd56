/*
 * Holds the entries of the agency console's menu as plain data, each pairing a label and a path
 * with an icon component from lucide-react. Where an entry names a section, that is the one a
 * member must be able to read to use the page. Nothing is filtered here, so hiding or explaining a
 * page is left to whatever reads the list.
 */
import {
  Blocks,
  Building2,
  FolderTree,
  Globe,
  LayoutDashboard,
  LifeBuoy,
  Link2,
  ListChecks,
  type LucideIcon,
  MailCheck,
  Megaphone,
  Paintbrush,
  Palette,
  Plug,
  Store,
  Users,
} from 'lucide-react'
import type { AgencySection } from '../team/team-roles'

/**
 * Only the landing page at /agency omits section, so it alone asks for no particular access.
 */
interface AgencyNavItem {
  name: string
  /**
   * An absolute path that need not resemble the label: Merchants opens /agency/clients and
   * Catalogue opens /agency/taxonomy.
   */
  to: string
  icon: LucideIcon
  /** What a member needs to read the page. */
  section?: AgencySection
}

/** Shown to every member: a page outside their sections says whom to ask. */
export const AGENCY_NAV_ITEMS: AgencyNavItem[] = [
  { name: 'Overview', to: '/agency', icon: LayoutDashboard },
  { name: 'Merchants', to: '/agency/clients', icon: Store, section: 'merchants' },
  { name: 'Wholesale', to: '/agency/wholesale-applications', icon: Building2, section: 'merchants' },
  { name: 'Team', to: '/agency/members', icon: Users, section: 'team' },
  { name: 'Brand & Theme', to: '/agency/brand', icon: Palette, section: 'branding' },
  { name: 'Appearance', to: '/agency/appearance', icon: Paintbrush, section: 'branding' },
  { name: 'Domains', to: '/agency/domains', icon: Globe, section: 'branding' },
  { name: 'Onboarding', to: '/agency/onboarding', icon: MailCheck, section: 'merchants' },
  { name: 'Messages', to: '/agency/messages', icon: Megaphone, section: 'merchants' },
  { name: 'Connect apps', to: '/agency/connect-apps', icon: Link2, section: 'integrations' },
  { name: 'Integrations', to: '/agency/integrations', icon: Plug, section: 'integrations' },
  { name: 'Support', to: '/agency/support', icon: LifeBuoy, section: 'support' },
  { name: 'Catalogue', to: '/agency/taxonomy', icon: FolderTree, section: 'merchants' },
  { name: 'Standing Rules', to: '/agency/standing-rules', icon: ListChecks, section: 'merchants' },
  { name: 'Apps', to: '/agency/apps', icon: Blocks, section: 'integrations' },
]
