/*
 * Lists the sources of a store as cards, or an invitation to add the first one when there are
 * none. The closing hint about the ingestion API stands below in both cases.
 */
import { Rss } from 'lucide-react'
import { Link } from 'react-router'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import type { IngestionSource } from '../catalog-sync-service'
import { SourceCard } from './source-card'

interface SourceListProps {
  storeId: string
  sources: IngestionSource[]
  /**
   * The parent owns the dialog for a new source; this list only asks for it, and only from the
   * empty state.
   */
  onAdd: () => void
}

/**
 * The cards are keyed by source id, so an open dialog or a pending action stays with its source
 * when the list changes.
 */
export function SourceList({ storeId, sources, onAdd }: SourceListProps) {
  const platform = usePlatformDisplayName()
  return (
    <>
      {sources.length === 0 && (
        <EmptyState
          icon={<Rss />}
          title="No feed sources yet"
          description={`Add a feed URL and ${platform} will sync those products on your schedule.`}
          action={<Button onClick={onAdd}>Add feed source</Button>}
        />
      )}
      {sources.map((source) => (
        <SourceCard key={source.id} storeId={storeId} source={source} />
      ))}
      <p className="text-ink-soft text-sm">
        Pushing from your own system instead? Use the ingestion API (<code>POST /v1/ingest/products</code>) —
        manage its key + signing secret in{' '}
        <Link to="/integrations?section=api-keys" className="font-medium underline">
          Integration Settings
        </Link>
        .
      </p>
    </>
  )
}
