/*
 * Offers what can be done with a connected channel: switch it on or off, push the catalog now, or
 * disconnect it. Each action is a mutation that names the queries to read again. The switch shows
 * `is_enabled` from the props, so it follows the refetched channel and not the click.
 */
import { RotateCw, Unplug } from 'lucide-react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { channelLabel } from '@/services/integrations/sales-channels'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { showChannelFailure } from '../channel-failure'
import {
  CHANNELS_KEY,
  HISTORY_KEY,
  REJECTIONS_KEY,
  type SalesChannel,
  syncNow,
  updateChannel,
} from '../channels-service'
import { disconnectChannel } from './connection-service'

export function ConnectedActions({ channel: { id, provider, is_enabled } }: { channel: SalesChannel }) {
  const label = channelLabel(provider)
  const platform = usePlatformDisplayName()
  const { confirmDisconnect, dialog } = useConfirmDialog()
  // Waits in the queue of updateChannel behind settings that are still being saved. The patch has
  // no custom fields, so `seen` isn't needed.
  const toggle = useStoreMutation({
    mutationFn: updateChannel,
    invalidates: [CHANNELS_KEY],
    errorToast: { title: 'Error', description: 'Failed to update.' },
  })
  // Success means only that the push was started. Reading the channels again can bring in
  // 'in_progress', on which channelsQuery begins to poll.
  const sync = useStoreMutation({
    mutationFn: syncNow,
    invalidates: [CHANNELS_KEY, HISTORY_KEY, REJECTIONS_KEY],
    successToast: {
      title: 'Sync started',
      description: `${platform} is pushing your catalog to this channel.`,
    },
    errorToast: false,
    onError: (error) =>
      showChannelFailure(error, provider, 'Sync failed', error.message || 'The sync could not be started.'),
  })
  const disconnect = useStoreMutation({
    mutationFn: disconnectChannel,
    invalidates: [CHANNELS_KEY, REJECTIONS_KEY],
    successToast: { title: 'Disconnected', description: `${label} has been disconnected.` },
    errorToast: false,
    // Unlike the sync above, this doesn't show the error's own message; an unavailable channel
    // still gets its own toast.
    onError: (error) => showChannelFailure(error, provider, 'Error', 'Failed to disconnect.'),
  })

  async function askToDisconnect() {
    const consequence =
      'Your catalog will stop syncing to this channel. What it lists stays there at the last prices: remove it there if you no longer sell it.'
    // The mutation takes the provider, not the channel's id. `dialog` has to stay in the output
    // below, or the question has nowhere to appear.
    if (await confirmDisconnect(label, consequence)) disconnect.mutate(provider)
  }

  return (
    <>
      <ToggleSwitch
        aria-label={`Sync to ${label}`}
        title={is_enabled ? 'Enabled' : 'Disabled'}
        checked={is_enabled}
        busy={toggle.isPending}
        onCheckedChange={(isOn) => toggle.mutate({ id, patch: { is_enabled: isOn } })}
      />
      <Button
        icon={<RotateCw />}
        title={is_enabled ? 'Sync now' : 'Enable to sync'}
        disabled={!is_enabled}
        busy={sync.isPending}
        onClick={() => sync.mutate(id)}
      >
        Sync now
      </Button>
      <IconButton label="Disconnect" icon={<Unplug />} onClick={askToDisconnect} />
      {dialog}
    </>
  )
}
