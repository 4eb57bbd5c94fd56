import { BookOpen, type LucideIcon, Megaphone } from 'lucide-react'
import { type ComponentType, lazy } from 'react'
import type { DeploymentFlags } from '@/foundation/deployment/deployment-flags'
import type { SectionProps } from './section-props'

export interface IntegrationSectionTab {
  /** The value of `?section=`. */
  id: string
  name: string
  icon: LucideIcon
  /** Shown only while this deployment flag is on. */
  flag?: keyof DeploymentFlags
  Section: ComponentType<SectionProps>
}

/** One entry for each tab, in the order of the menu. */
export const SECTIONS: IntegrationSectionTab[] = [
  {
    id: 'marketing',
    name: 'Marketing',
    icon: Megaphone,
    Section: lazy(() => import('./marketing/marketing-section')),
  },
  {
    id: 'accounting',
    name: 'Accounting',
    icon: BookOpen,
    Section: lazy(() => import('./accounting/accounting-section')),
  },
]
