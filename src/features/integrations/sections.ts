/*
 * Holds the table from which the integrations page builds its menu and picks the component to
 * show. Every component is a dynamic import wrapped in `lazyPart`, so names, icons and ids can be
 * read without loading the code of the sections. The entries share one props type, which lets the
 * page render the open one without knowing which it is.
 */
import {
  BookOpen,
  KeyRound,
  Landmark,
  type LucideIcon,
  Mail,
  Megaphone,
  Puzzle,
  RefreshCw,
  Share2,
  Target,
  ThumbsUp,
  Truck,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { lazyPart } from '@/ui/lazy-part'
import type { SectionProps } from './section-props'

/**
 * Other code relies on some of the ids: agency app tabs are inserted before `extensions`,
 * `?section=developer` leads to `api-keys`, and OAuth returns open `marketing` or `accounting`.
 * Change an id together with those places.
 */
export interface IntegrationSectionTab {
  /** The value of `?section=`. */
  id: string
  name: string
  icon: LucideIcon
  Section: ComponentType<SectionProps>
}

/** One entry for each tab, in the order of the menu. */
export const SECTIONS: IntegrationSectionTab[] = [
  {
    id: 'api-keys',
    name: 'API Keys',
    icon: KeyRound,
    Section: lazyPart(() => import('./api-keys/api-keys-settings')),
  },
  {
    id: 'marketing',
    name: 'Marketing',
    icon: Megaphone,
    Section: lazyPart(() => import('./marketing/marketing-section')),
  },
  {
    id: 'google-ads',
    name: 'Google Ads',
    icon: Target,
    Section: lazyPart(() => import('./google-ads/google-ads-section')),
  },
  {
    id: 'meta-ads',
    name: 'Meta Ads',
    icon: ThumbsUp,
    Section: lazyPart(() => import('./meta-ads/meta-ads-section')),
  },
  {
    id: 'notifications',
    name: 'Email & SMS',
    icon: Mail,
    Section: lazyPart(() => import('./messages/notifications-section')),
  },
  { id: 'tax', name: 'Tax', icon: Landmark, Section: lazyPart(() => import('./avalara/tax-section')) },
  {
    id: 'shipping',
    name: 'Shipping',
    icon: Truck,
    Section: lazyPart(() => import('./shippo/shipping-section')),
  },
  {
    id: 'accounting',
    name: 'Accounting',
    icon: BookOpen,
    Section: lazyPart(() => import('./accounting/accounting-section')),
  },
  {
    id: 'catalog-sync',
    name: 'Catalog Sync',
    icon: RefreshCw,
    Section: lazyPart(() => import('./catalog-sync/catalog-sync-section')),
  },
  {
    id: 'sales-channels',
    name: 'Sales Channels',
    icon: Share2,
    Section: lazyPart(() => import('./sales-channels/sales-channels-section')),
  },
  {
    id: 'extensions',
    name: 'Extensions',
    icon: Puzzle,
    Section: lazyPart(() => import('./extensions/extensions-section')),
  },
]
