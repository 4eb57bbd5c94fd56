/*
 * Picks the body for a section id after checking it against the context: owner first, then the
 * marketplace, then whether the id is known at all.
 */
import type { ReactNode } from 'react'
import { isSettingsSectionVisible, type SettingsContext } from '@/shared/navigation/settings-sections'
import { Notice } from '@/ui/notice'
import { SECTION_BODIES } from './section-bodies'

const OF_THE_MARKETPLACE = ['earnings', 'onboarding']
const OWNERS_ONLY = [...OF_THE_MARKETPLACE, 'data-export']

/** The body of one section; nothing for an address that names none. */
export function renderSettingsSection(section: string, context: SettingsContext): ReactNode {
  if (OWNERS_ONLY.includes(section) && !context.isOwner) {
    return (
      <Notice title="For the store owner">Only the store owner can view and manage these settings.</Notice>
    )
  }
  // An owner who opens a marketplace section that is hidden for this store gets the general
  // section in its place.
  const isHidden = OF_THE_MARKETPLACE.includes(section) && !isSettingsSectionVisible(section, context)
  const shownSection = isHidden ? 'general' : section
  // hasOwn keeps an address such as /settings/constructor from finding a member that every object
  // inherits.
  const Body = Object.hasOwn(SECTION_BODIES, shownSection) && SECTION_BODIES[shownSection]
  return Body ? <Body /> : null
}
