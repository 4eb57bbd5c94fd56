/*
 * Puts the sales channel screens behind one tab bar: channel cards, settings, preview, field
 * reference, sync history and rejections. The channels and previews are queried here once and
 * passed down, so the cards, the preview and the fix buttons on rejections work from the same
 * data. Choices such as the selected channel, the expanded cards and the history page also live
 * here, because every tab but Settings is unmounted when left. Both the preview and the rejections
 * open the fix dialog by setting one fix target.
 */
import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { FormSkeleton } from '@/ui/form-skeleton'
import type { SectionProps } from '../section-props'
import { SubTabBar } from '../sub-tab-bar'
import { ZeroPricedProductsNotice } from '../zero-priced-products-notice'
import { ChannelButtons } from './channel-buttons'
import { ChannelCard } from './channel-card'
import { channelsQuery, previewsQuery } from './channels-service'
import { useChannelReturn } from './connection/use-channel-return'
import { FixMissingFieldsDialog, type FixTarget } from './fixes/fix-missing-fields-dialog'
import { HistoryTab } from './history-tab'
import { PreviewTab } from './preview-tab'
import { FieldReferenceTab } from './reference/field-reference-tab'
import { RejectionsTab } from './rejections-tab'
import { SettingsTab } from './settings-tab'
import { useOfferedChannels } from './use-offered-channels'

/**
 * The ids double as the type of the tab state, so a tab needs an entry here and a matching branch
 * in the markup below.
 */
const TABS = [
  { id: 'channels', label: 'Channels' },
  { id: 'settings', label: 'Settings' },
  { id: 'preview', label: 'Preview' },
  { id: 'fields', label: 'Field Reference' },
  { id: 'history', label: 'Sync History' },
  { id: 'rejections', label: 'Rejections' },
] as const

export default function SalesChannelsSection({ storeId }: SectionProps) {
  const channels = useQuery(channelsQuery(storeId))
  const previews = useQuery(previewsQuery(storeId))
  // Rendered at the end of the section whatever the tab.
  const returnDialog = useChannelReturn(storeId)
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('channels')
  const offeredChannels = useOfferedChannels()
  // Google stands in while no channel is offered.
  const first = offeredChannels[0]?.value ?? 'google'
  // No channel is stored until the user picks one. Until then the default applies on each render,
  // so it follows the first offered channel if that list changes.
  const [previewChannel = first, setPreviewChannel] = useState<string>()
  const [referenceChannel = first, setReferenceChannel] = useState<string>()
  const [historyFilter, setHistoryFilter] = useState('all')
  // Kept here rather than in HistoryTab, so the current page survives a switch to another tab.
  const history = useListState({ filters: {}, pageSize: 10 })
  // Keyed by provider; a channel not yet toggled is undefined here.
  const [expanded, setExpanded] = useState<Record<string, boolean>>({})
  // Null means closed. The dialog mounts when this is set and unmounts on close, so the next
  // product starts with a fresh form.
  const [fixTarget, setFixTarget] = useState<FixTarget | null>(null)
  // Serves the header button and the retry in the preview; both show busy through isFetching.
  const refreshPreviews = () => void previews.refetch()
  // Shared by the Channels and Settings tabs, which wait for the same query.
  const ofChannels = {
    query: channels,
    loading: <FormSkeleton fields={6} />,
    errorTitle: 'Failed to load sales channels.',
  }

  return (
    <>
      <div className="flex flex-wrap items-start justify-between gap-3">
        <div>
          <h2 className="font-semibold text-ink text-lg">Sales Channels</h2>
          <p className="text-ink-soft text-sm">Push your catalog to Google, Meta, and more.</p>
        </div>
        <Button
          icon={<RefreshCw />}
          title="Re-check how your catalog would be pushed"
          busy={previews.isFetching}
          onClick={refreshPreviews}
        >
          Refresh preview
        </Button>
      </div>
      <SubTabBar tabs={TABS} value={tab} onChange={setTab} />
      {tab === 'channels' && (
        <>
          <ZeroPricedProductsNotice storeId={storeId} context="channel syncs" />
          <QueryState {...ofChannels}>
            {(rows) =>
              offeredChannels.map(({ value }) => (
                <ChannelCard
                  key={value}
                  provider={value}
                  channel={rows.find(({ provider }) => provider === value)}
                  preview={previews.data?.[value]}
                  expanded={expanded[value]}
                  onExpandedChange={(isExpanded) => setExpanded({ ...expanded, [value]: isExpanded })}
                  onSeePreview={() => {
                    // Without this the preview would open on the channel last viewed there instead
                    // of this card's.
                    setPreviewChannel(value)
                    setTab('preview')
                  }}
                />
              ))
            }
          </QueryState>
        </>
      )}
      {/* Stays mounted, so that unsaved edits survive a look at another tab. */}
      <div hidden={tab !== 'settings'} className="flex flex-col gap-4">
        <QueryState {...ofChannels}>{(rows) => <SettingsTab channels={rows} />}</QueryState>
      </div>
      {tab === 'preview' && (
        <>
          <ChannelButtons value={previewChannel} onChange={setPreviewChannel} />
          <PreviewTab
            provider={previewChannel}
            preview={previews.data?.[previewChannel]}
            isLoading={previews.isFetching}
            onRetry={refreshPreviews}
            onFix={(item) => setFixTarget({ item, provider: previewChannel })}
          />
        </>
      )}
      {tab === 'fields' && (
        <>
          <ChannelButtons value={referenceChannel} onChange={setReferenceChannel} />
          <FieldReferenceTab provider={referenceChannel} />
        </>
      )}
      {tab === 'history' && (
        <>
          <ChannelButtons withAll value={historyFilter} onChange={setHistoryFilter} />
          <HistoryTab storeId={storeId} filter={historyFilter} list={history} />
        </>
      )}
      {tab === 'rejections' && (
        <RejectionsTab
          storeId={storeId}
          previews={previews.data}
          onFix={(item, provider) => setFixTarget({ item, provider })}
        />
      )}
      {fixTarget && <FixMissingFieldsDialog {...fixTarget} onClose={() => setFixTarget(null)} />}
      {returnDialog}
    </>
  )
}
