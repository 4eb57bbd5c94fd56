/*
 * Edits the settings of one channel without a save button. A change goes three ways: into local
 * edits that the inputs show, into the cached channel list, and through updateChannel to the
 * server. The edits lie over the channel from the props, so a touched field shows the local value
 * until the block unmounts or a save fails.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Badge } from '@/ui/badge'
import { Checkbox } from '@/ui/checkbox'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { syncStatusTone } from '../sync-status-tone'
import { DEFAULT_SYNC_HOURS, SYNC_FREQUENCY_OPTIONS } from './channel-settings'
import {
  type ChannelConfig,
  channelsQuery,
  privateFieldsQuery,
  type SalesChannel,
  updateChannel,
} from './channels-service'

/**
 * Shared by all providers, while the rest of GOOGLE_FIELDS is shown for google only. `as const`
 * keeps the names literal, so that `shownChannel[name]` can be typed.
 */
const CURRENCY = { name: 'target_currency', label: 'Target currency', placeholder: 'USD' } as const
const GOOGLE_FIELDS = [
  CURRENCY,
  { name: 'feed_label', label: 'Feed label', placeholder: 'e.g. US' },
  { name: 'content_language', label: 'Content language', placeholder: 'e.g. en' },
  { name: 'data_source_id', label: 'Data source ID', placeholder: 'Merchant Center data source ID' },
] as const

/** A connected channel's settings. Each change is saved as it is made. */
export function ChannelConfigBlock({ channel }: { channel: SalesChannel }) {
  const { id, store_id: storeId, provider, account_id, last_sync_at, last_sync_status } = channel
  const timeZone = useStoreTimezone()
  const queryClient = useQueryClient()
  const { queryKey } = channelsQuery(storeId)
  // Empty until the fields have loaded, which hides the whole fieldset.
  const privateFields = useQuery(privateFieldsQuery(storeId)).data ?? []
  // The cache reports a change a tick later, which would move the caret.
  const [edits, setEdits] = useState<ChannelConfig>({})
  const update = useStoreMutation({
    mutationFn: updateChannel,
    errorToast: { title: 'Error', description: 'Failed to save configuration.' },
    // `onError` reads the channel again.
    onUnanswered: () => undefined,
    // Drops all edits, not just the failed one, so that the inputs show the row again. The refetch
    // then replaces what `save` had put into the cache ahead of the server.
    onError: () => {
      setEdits({})
      return queryClient.invalidateQueries({ queryKey })
    },
  })
  // Edits win over the row. A cleared text field is an edit of '', which hides the row's old value
  // and is also what gets written.
  const shownChannel = { ...channel, ...edits }
  // The row may hold null here; the checkboxes need a list to search, spread and filter.
  const chosenFields = shownChannel.custom_field_names ?? []

  // Takes only the keys that changed. If the row says 24 hours and the merchant picks 6, the edits
  // and the cached row both get 6, and `{ sync_frequency_hours: 6 }` alone is sent, so the other
  // settings aren't written back with old values.
  function save(patch: ChannelConfig) {
    setEdits({ ...edits, ...patch })
    // Other readers of the list see the change before the server has answered. If the list isn't
    // cached, `rows` is undefined and nothing is stored.
    queryClient.setQueryData(queryKey, (rows) =>
      rows?.map((row) => (row.id === id ? { ...row, ...patch } : row)),
    )
    // chosenFields dates from the last render, so it is the selection before this change.
    // updateChannel compares it with the patch: seen ['roast'] against ['roast', 'origin'] means
    // that origin was ticked.
    update.mutate({ id, patch, seen: chosenFields })
  }

  return (
    <div className="flex flex-col gap-4 border-line border-t pt-4 text-sm">
      <div className="grid gap-4 sm:grid-cols-2 lg:grid-cols-3">
        <Field label="Sync every" hint="Until then the channel shows the last prices and stock.">
          <Select
            options={SYNC_FREQUENCY_OPTIONS}
            value={String(shownChannel.sync_frequency_hours ?? DEFAULT_SYNC_HOURS)}
            savesAtOnce
            onValueChange={(hours) => save({ sync_frequency_hours: Number(hours) })}
          />
        </Field>
        {(provider === 'google' ? GOOGLE_FIELDS : [CURRENCY]).map(({ name, label, placeholder }) => (
          <Field key={name} label={label}>
            <Input
              placeholder={placeholder}
              value={shownChannel[name] ?? ''}
              onChange={(event) => save({ [name]: event.target.value })}
            />
          </Field>
        ))}
      </div>
      {privateFields.length > 0 && (
        <fieldset className="flex flex-col gap-2">
          <legend className="font-medium text-ink">Extra product details for this channel</legend>
          <p className="text-ink-soft">
            Product details you show on your storefront are already sent to every channel. Pick any of your
            other details to include on this one.
          </p>
          {privateFields.map(({ field_name, field_label, help_text }) => (
            <Checkbox
              key={field_name}
              label={field_label}
              hint={help_text}
              checked={chosenFields.includes(field_name)}
              onCheckedChange={(isChosen) =>
                save({
                  custom_field_names: isChosen
                    ? [...chosenFields, field_name]
                    : chosenFields.filter((name) => name !== field_name),
                })
              }
            />
          ))}
        </fieldset>
      )}
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2 text-ink-soft">
        {provider === 'shopify' && account_id && <p>Connected store: {account_id}</p>}
        <p>Last sync: {last_sync_at ? formatStoreDateTime(last_sync_at, timeZone) : 'never'}</p>
        <p>
          Last status:{' '}
          <Badge tone={syncStatusTone(last_sync_status)}>
            {last_sync_status?.replace('_', ' ') ?? 'never run'}
          </Badge>
        </p>
      </div>
    </div>
  )
}
