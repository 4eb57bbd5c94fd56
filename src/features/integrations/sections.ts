import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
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

/** One entry for each tab, in the order of the menu: `{ id, name, icon, Section: lazy(() => import(…)) }`. */
export const SECTIONS: IntegrationSectionTab[] = []
