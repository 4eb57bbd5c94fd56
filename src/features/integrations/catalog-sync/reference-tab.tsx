/*
 * Renders the help topics for Catalog Sync below a short notice, passing the platform's display
 * name to catalogSyncTopics so that the texts can carry it.
 */
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Notice } from '@/ui/notice'
import { ReferenceTopics } from '../reference-topics'
import { catalogSyncTopics } from './catalog-sync-topics'

export function ReferenceTab() {
  const topics = catalogSyncTopics(usePlatformDisplayName())
  return (
    <>
      <Notice>
        How Catalog Sync works — terminology and step-by-step guidance for each feature on this page. Tap a
        topic to expand it.
      </Notice>
      <ReferenceTopics topics={topics} />
    </>
  )
}
