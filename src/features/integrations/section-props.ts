import type { OAuthProgress } from './use-oauth-return'

export const SECTION_VIEWS = [
  { id: 'connection', label: 'Connection' },
  { id: 'activity', label: 'Activity' },
] as const

export type SectionView = (typeof SECTION_VIEWS)[number]['id']

/** What the page hands to the open section. */
export interface SectionProps {
  storeId: string
  /** The id of the open tab, for a component that serves several. */
  sectionId: string
  /** For a `SubTabBar` of `SECTION_VIEWS`. The page keeps it, so that it survives a visit to another section. */
  view: SectionView
  onViewChange: (view: SectionView) => void
  oauth: OAuthProgress
}
