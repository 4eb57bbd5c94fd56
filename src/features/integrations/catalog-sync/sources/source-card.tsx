/*
 * Shows one ingestion source as a card, with its state, its facts and the actions on it. The card
 * keeps no copy of the source: toggling, syncing and deleting go through mutations that name the
 * queries to invalidate, and the new state comes back through the props. A single piece of local
 * state says which dialog is open. A connected Shopify store differs from a plain feed in its
 * badge, its two-way notice and the absence of an edit button.
 */
import { Eye, Pencil, RefreshCw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { syncStatusTone } from '../../sync-status-tone'
import {
  deleteSource,
  IMPORT_KEYS,
  type IngestionSource,
  SOURCES_KEY,
  syncNow,
  updateSource,
} from '../catalog-sync-service'
import { useShopifyConnect } from '../shopify/use-shopify-connect'
import { SYNC_CADENCES, UPDATE_STRATEGIES } from '../source-options'
import { FeedSourceDialog } from './feed-source-dialog'
import { SourcePreviewDialog } from './source-preview-dialog'
import { syncToast } from './sync-toast'

/**
 * Tells whether stock also flows back to Shopify, which hangs on the write permission alone.
 * Whether the source is enabled is for the caller to check, because the first text claims that the
 * sync is active.
 */
function TwoWayState({ source }: { source: IngestionSource }) {
  const platform = usePlatformDisplayName()
  const { reconnect, isPending } = useShopifyConnect()
  if (!source.needs_write_inventory) {
    return (
      <p className="text-sm text-success-ink">
        Two-way real-time sync active — inventory stays in step across Shopify and {platform}.
      </p>
    )
  }
  // Reconnecting is offered right here since it is the way to grant the missing permission; the
  // button stays busy while that is pending.
  return (
    <Notice tone="warning" title="One-way sync (inbound only)">
      Sales in {platform} aren't pushed back to Shopify yet — selling the same item on both can oversell.
      Reconnect to grant inventory write access and enable real-time two-way sync.
      <span className="mt-2 block">
        <Button size="sm" busy={isPending} onClick={() => reconnect(source)}>
          Reconnect for two-way sync
        </Button>
      </span>
    </Notice>
  )
}

export function SourceCard({ storeId, source }: { storeId: string; source: IngestionSource }) {
  const { id, name, is_enabled: isEnabled, last_sync_status: status } = source
  const timeZone = useStoreTimezone()
  // One value for both dialogs, so they cannot be open at the same time.
  const [open, setOpen] = useState<'edit' | 'preview' | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  // Switching a source on or off touches only the source itself, so only the list of sources is
  // invalidated. A sync can change more, which is why it uses the wider IMPORT_KEYS.
  const toggle = useStoreMutation({
    mutationFn: updateSource,
    invalidates: [SOURCES_KEY],
    errorToast: { title: 'Error', description: 'Failed to update.' },
  })
  // Serves both the button on the card and the import button of the preview dialog. It lives here
  // so that the run, its busy state and its toast outlast that dialog, which closes as the import
  // begins. The toast is built from the answer because a resolved sync may still report a failed
  // run.
  const sync = useStoreMutation({
    mutationFn: syncNow,
    invalidates: IMPORT_KEYS,
    successToast: syncToast,
    errorToast: 'Error',
  })
  // Called only from askToDelete, after the confirmation.
  const remove = useStoreMutation({
    mutationFn: deleteSource,
    invalidates: [SOURCES_KEY],
    successToast: { title: 'Deleted', description: 'Ingestion source removed.' },
    errorToast: { title: 'Error', description: 'Failed to delete.' },
  })
  // The source type, not the format, separates a connected store from a feed. A feed without an
  // address yields an empty line here instead of the word null.
  const isShopify = source.source_type === 'shopify_pull'
  const address = isShopify ? `Store: ${source.feed_url}` : (source.feed_url ?? '')
  // Each key is both the visible label and the React key, so the labels must stay distinct. The
  // options hold their values as strings, so a cadence of 24 is compared as '24'; one that is not
  // among the options shows a dash.
  const facts = {
    'Cadence:':
      SYNC_CADENCES.find(({ value }) => value === String(source.sync_frequency_hours))?.label ?? '—',
    'On match:': UPDATE_STRATEGIES.find(({ value }) => value === source.update_strategy)?.label,
    'Last sync:': source.last_sync_at ? formatStoreDateTime(source.last_sync_at, timeZone) : 'never',
  }

  // The confirmation resolves to a yes or no, and deletion starts only on a yes. The message
  // promises that the products stay, so it has to change if deletion ever removes them.
  async function askToDelete() {
    if (
      await confirm({
        title: `Delete "${name}"?`,
        message: 'This stops its scheduled sync. Products that it brought stay.',
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate(id)
  }

  // The two-way notice appears for a Shopify source that is enabled or lacks the write permission.
  // A disabled source with the permission shows none, as it would otherwise claim an active sync.
  // Sync now is locked while the source is disabled, whereas Preview stays open because it changes
  // nothing. A source without a status reads "never run".
  return (
    <Card>
      <div className="flex flex-col gap-3 lg:flex-row lg:items-start">
        <div className="flex min-w-0 flex-1 flex-col gap-1.5">
          <div className="flex flex-wrap items-center gap-2">
            <h3 className="wrap-anywhere font-semibold text-ink">{name}</h3>
            <span
              title={
                isShopify
                  ? 'Connected Shopify store — real-time two-way inventory sync'
                  : 'Generic feed import — one-way, on a schedule'
              }
            >
              <Badge>
                {isShopify ? 'Shopify · two-way' : `Feed · one-way · ${source.format.toUpperCase()}`}
              </Badge>
            </span>
            <Badge tone={syncStatusTone(status)}>{status?.replace('_', ' ') ?? 'never run'}</Badge>
          </div>
          <p title={address} className="truncate text-ink-soft text-sm">
            {address}
          </p>
          <dl className="flex flex-wrap gap-x-4 text-sm">
            {Object.entries(facts).map(([label, value]) => (
              <div key={label} className="flex gap-1">
                <dt className="text-ink-soft">{label}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
          {source.last_sync_error && (
            <p className="wrap-anywhere text-danger-ink text-sm">{source.last_sync_error}</p>
          )}
          {isShopify && (isEnabled || source.needs_write_inventory) && <TwoWayState source={source} />}
        </div>
        <div className="flex flex-wrap items-center gap-1.5">
          <ToggleSwitch
            aria-label={`Sync ${name}`}
            title={isEnabled ? 'Enabled' : 'Disabled'}
            checked={isEnabled}
            busy={toggle.isPending}
            onCheckedChange={(is_enabled) => toggle.mutate({ id, is_enabled })}
          />
          <Button
            size="sm"
            icon={<Eye />}
            title="Preview what this source would import (no changes)"
            onClick={() => setOpen('preview')}
          >
            Preview
          </Button>
          <Button
            size="sm"
            icon={<RefreshCw />}
            title={isEnabled ? 'Sync now' : 'Enable to sync'}
            disabled={!isEnabled}
            busy={sync.isPending}
            onClick={() => sync.mutate(id)}
          >
            Sync now
          </Button>
          {!isShopify && (
            <IconButton size="sm" label="Edit" icon={<Pencil />} onClick={() => setOpen('edit')} />
          )}
          <IconButton
            size="sm"
            label="Delete"
            icon={<Trash2 />}
            busy={remove.isPending}
            onClick={askToDelete}
          />
        </div>
      </div>
      {dialog}
      {open === 'edit' && <FeedSourceDialog source={source} onClose={() => setOpen(null)} />}
      {open === 'preview' && (
        <SourcePreviewDialog
          storeId={storeId}
          source={source}
          onImport={() => sync.mutate(id)}
          onClose={() => setOpen(null)}
        />
      )}
    </Card>
  )
}
