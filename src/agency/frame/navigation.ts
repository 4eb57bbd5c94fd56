import { Blocks, Building2, FolderTree, Globe, LayoutDashboard, LifeBuoy, Link2, ListChecks, MailCheck, Megaphone, Paintbrush, Palette, Plug, Store, Users } from 'lucide-react'

/** Shown to every member: what each may open is the backend's to enforce. */
export const AGENCY_NAV_ITEMS = [
  { name: 'Overview', to: '/agency', icon: LayoutDashboard },
  { name: 'Merchants', to: '/agency/clients', icon: Store },
  { name: 'Wholesale', to: '/agency/wholesale-applications', icon: Building2 },
  { name: 'Team', to: '/agency/members', icon: Users },
  { name: 'Brand & Theme', to: '/agency/brand', icon: Palette },
  { name: 'Appearance', to: '/agency/appearance', icon: Paintbrush },
  { name: 'Domains', to: '/agency/domains', icon: Globe },
  { name: 'Onboarding', to: '/agency/onboarding', icon: MailCheck },
  { name: 'Messages', to: '/agency/messages', icon: Megaphone },
  { name: 'Connect apps', to: '/agency/connect-apps', icon: Link2 },
  { name: 'Integrations', to: '/agency/integrations', icon: Plug },
  { name: 'Support', to: '/agency/support', icon: LifeBuoy },
  { name: 'Catalogue', to: '/agency/taxonomy', icon: FolderTree },
  { name: 'Standing Rules', to: '/agency/standing-rules', icon: ListChecks },
  { name: 'Apps', to: '/agency/apps', icon: Blocks },
]
