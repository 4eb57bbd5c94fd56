/*
 * Renders a collapsible settings form for each offered sales channel, and every form saves by
 * itself. SettingsTab pairs an offered channel with its row in `channels`, if there is one, and
 * passes the store's currency down for display. In SettingsCard the inputs work on strings; on
 * submit the schema turns them into nulls and a number, and the result is compared with the stored
 * row before it goes to `upsertConfig` with the provider. A successful save invalidates the
 * channel and preview queries.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type ChannelProvider, channelLabel } from '@/services/integrations/sales-channels'
import { editedFields } from '@/shared/forms/edited-fields'
import { SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { DEFAULT_SYNC_HOURS, SYNC_FREQUENCY_OPTIONS } from './channel-settings'
import { CHANNELS_KEY, PREVIEWS_KEY, type SalesChannel, upsertConfig } from './channels-service'
import { useOfferedChannels } from './use-offered-channels'

/**
 * Trims first, so that a field of spaces counts as blank: " USD " becomes "USD", while "   "
 * becomes null instead of an empty string.
 */
const textOrNull = z.string().transform((text) => text.trim() || null)
/**
 * The keys are those of the channel row, so the parsed values can be compared with it directly.
 * The select yields text, hence the Number: "6" becomes 6.
 */
const schema = z.object({
  target_currency: textOrNull,
  sync_frequency_hours: z.string().transform(Number),
  feed_label: textOrNull,
  content_language: textOrNull,
  data_source_id: textOrNull,
})

interface SettingsCardProps {
  provider: ChannelProvider
  /**
   * Undefined for a provider without a row; the form then starts from blanks and the default sync
   * hours.
   */
  channel: SalesChannel | undefined
  /**
   * Goes into the placeholder and not into the form's values, so a field left blank saves null and
   * not a copy of the store's currency.
   */
  currency: string | null | undefined
}

function SettingsCard({ provider, channel, currency }: SettingsCardProps) {
  const label = channelLabel(provider)
  // Belongs to the card, so several cards can be open at once.
  const [expanded, setExpanded] = useState(false)
  const save = useStoreMutation({
    mutationFn: upsertConfig,
    invalidates: [CHANNELS_KEY, PREVIEWS_KEY],
    successToast: {
      variant: 'success',
      title: 'Settings saved',
      description: `${label} configuration updated.`,
    },
    errorToast: { title: 'Error', description: 'Failed to save settings.' },
  })
  // Inputs need strings, so a stored null is shown as '' and the hours pass through String. The
  // schema undoes both: a null currency that nobody touches comes back as null and equals the
  // stored one.
  const form = useZodForm({
    schema,
    values: {
      target_currency: channel?.target_currency ?? '',
      sync_frequency_hours: String(channel?.sync_frequency_hours ?? DEFAULT_SYNC_HOURS),
      feed_label: channel?.feed_label ?? '',
      content_language: channel?.content_language ?? '',
      data_source_id: channel?.data_source_id ?? '',
    },
    // Without a row the comparison is with an empty object. `mutateAsync` returns a promise for
    // the form to wait on, which `mutate` would not.
    onSubmit: (config) => save.mutateAsync({ provider, ...editedFields(config, channel ?? {}) }),
  })
  return (
    <Card flush>
      <button
        type="button"
        aria-expanded={expanded}
        onClick={() => setExpanded(!expanded)}
        className="focus-ring-inside flex w-full items-center justify-between px-5 py-4 font-semibold text-ink"
      >
        {label}
        <ChevronDown aria-hidden="true" className={cn('size-4 text-ink-soft', expanded && 'rotate-180')} />
      </button>
      {expanded && (
        <Form form={form} className="grid gap-4 px-5 pb-5 sm:grid-cols-2">
          <TextField
            form={form}
            name="target_currency"
            label="Currency"
            placeholder={currency ? `${currency} (store default)` : 'e.g. USD'}
            hint="Leave blank to use your store currency."
          />
          <SelectField
            form={form}
            name="sync_frequency_hours"
            label="Sync frequency"
            options={SYNC_FREQUENCY_OPTIONS}
          />
          {provider === 'google' && (
            <>
              <TextField
                form={form}
                name="feed_label"
                label="Feed label"
                placeholder="e.g. US, GB, EU"
                hint="Target country/market (Google)."
              />
              <TextField
                form={form}
                name="content_language"
                label="Content language"
                placeholder="e.g. en"
                hint="2-letter language of your product text (Google)."
              />
              <TextField
                form={form}
                name="data_source_id"
                label="Data source ID (optional)"
                placeholder="Google productInputs data source id"
              />
            </>
          )}
          <Button
            type="submit"
            variant="primary"
            busy={form.isSubmitting}
            className="col-span-full justify-self-start"
          >
            Save {label} settings
          </Button>
        </Form>
      )}
    </Card>
  )
}

/**
 * Goes through the offered channels and not through `channels`: a channel without a row still gets
 * a card, and a row whose channel isn't offered gets none.
 */
export function SettingsTab({ channels }: { channels: SalesChannel[] }) {
  // Undefined without a store; the text below then leaves out the currency in brackets.
  const currency = useCurrentStore().store?.currency
  const offeredChannels = useOfferedChannels()
  return (
    <>
      <p className="text-ink-soft text-sm">
        Configure each channel's settings. These apply to the whole connection (not per product) and can be
        set before you connect. Currency defaults to your store currency{currency && ` (${currency})`} unless
        you override it here.
      </p>
      {offeredChannels.map(({ value }) => (
        <SettingsCard
          key={value}
          provider={value}
          currency={currency}
          channel={channels.find(({ provider }) => provider === value)}
        />
      ))}
    </>
  )
}
