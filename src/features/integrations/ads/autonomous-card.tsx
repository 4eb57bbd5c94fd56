/*
 * Edits the autonomous marketing settings of one platform and saves them piece by piece, without a
 * save button. The checkbox sends its own value at once, while the number fields go through a form
 * that submits when focus leaves a field. Only values that differ from the loaded config are sent,
 * and the hard limits are first merged with a fresh read, so an edit made elsewhere is less likely
 * to be lost. A successful save invalidates the settings query, and the new config flows back in
 * as props.
 */
import { useQueryClient } from '@tanstack/react-query'
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { differences } from '@/shared/forms/differences'
import { NumberField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Card } from '@/ui/card'
import { Checkbox } from '@/ui/checkbox'
import type { AdPlatform } from './ad-platform'
import { type AdsAutonomousConfig, adsKey, autonomousQuery } from './ads-service'

/**
 * Null stands for a blank field and is kept apart from 0, which is a real limit. Negative numbers
 * are refused.
 */
const amount = z.number().min(0).nullable()
const schema = z.object({ cap: amount, threshold: amount, margin: amount, stock: amount, single: amount })

/**
 * Every limit is present here, with null for one that is not set, so two sets can be compared key
 * by key. The stored config may leave keys out; limitsOf fills them in.
 */
type HardLimits = Record<keyof AdsAutonomousConfig['constraints'], number | null>
/**
 * Top-level settings can be sent one at a time, but constraints go as a whole set. That is why the
 * save has to merge them, and the others can be sent as they are.
 */
type ConfigChanges = Partial<Omit<AdsAutonomousConfig, 'constraints'>> & { constraints?: HardLimits }

const limitsOf = (config: AdsAutonomousConfig | null): HardLimits => ({
  marginFloorPct: config?.constraints.marginFloorPct ?? null,
  minStockUnits: config?.constraints.minStockUnits ?? null,
  maxSingleWriteUsd: config?.constraints.maxSingleWriteUsd ?? null,
})

export function AutonomousCard({
  platform,
  config,
}: {
  platform: AdPlatform
  config: AdsAutonomousConfig | null
}) {
  const name = usePlatformDisplayName()
  const queryClient = useQueryClient()
  const save = useStoreMutation({
    // Without constraints, as when the checkbox is used, the merge and the extra read are skipped
    // and given stays undefined. Otherwise mergedRecord receives the edited limits, the limits
    // this card was rendered with, and a way to read the current ones.
    mutationFn: async (storeId, { constraints, ...changes }: ConfigChanges) => {
      const readAgain = async () => {
        // A staleTime of 0 makes react-query go to the server, where a cached copy would only
        // repeat what this window already knows.
        const again = await queryClient.fetchQuery({ ...autonomousQuery(platform, storeId), staleTime: 0 })
        return limitsOf(again.config)
      }
      const limits = constraints && (await mergedRecord(constraints, limitsOf(config), readAgain))
      // Blank limits are left out of what is sent, while 0 is kept because the test is for null
      // alone. A margin of 15, a blank stock and a single-change limit of 0 become marginFloorPct
      // 15 and maxSingleWriteUsd 0, with no minStockUnits.
      const given = limits && Object.fromEntries(Object.entries(limits).filter(([, limit]) => limit !== null))
      await platform.call({ storeId, op: 'save_autonomous', config: { ...changes, constraints: given } })
    },
    invalidates: [adsKey(platform, 'get_autonomous')],
    errorToast: 'Could not save',
  })
  // The form is fed through values, not defaults, so it follows the config when that is loaded
  // again. A missing cap shows as 0, but the approval threshold and the hard limits stay blank
  // when unset.
  const form = useZodForm({
    schema,
    values: {
      cap: config?.max_monthly_spend_usd ?? 0,
      threshold: config?.approval_threshold_usd ?? null,
      margin: limitsOf(config).marginFloorPct,
      stock: limitsOf(config).minStockUnits,
      single: limitsOf(config).maxSingleWriteUsd,
    },
    // Leaving any field saves, and must not write back what another window has changed since.
    onSubmit: ({ cap, threshold, margin, stock, single }) => {
      const limits: ConfigChanges = {
        max_monthly_spend_usd: cap ?? 0,
        approval_threshold_usd: threshold,
        constraints: { marginFloorPct: margin, minStockUnits: stock, maxSingleWriteUsd: single },
      }
      // Both sides use the same shape, with limitsOf supplying nulls, so that an unset limit and a
      // blank field compare as equal. Leaving a field untouched then gives no changes and sends no
      // request.
      const changes = differences(limits, { ...config, constraints: limitsOf(config) })
      if (Object.keys(changes).length > 0) save.mutate(changes)
    },
  })
  const field = { form, min: 0, digits: 2 }
  // React's blur event bubbles, so the one handler on the form covers all five fields. The enable
  // checkbox sits outside the form and does not submit the numbers when it is left.
  return (
    <Card
      title="Autonomous Marketing"
      description={`Set a budget cap, a goal, and constraints — then ${name} runs your ${platform.id === 'meta' ? platform.adsName : 'ads'} for you, within those guardrails.`}
    >
      <Checkbox
        label="Enable Autonomous Marketing"
        checked={config?.enabled ?? false}
        onCheckedChange={(enabled) => save.mutate({ enabled })}
      />
      <Form form={form} className="mt-4" onBlur={() => form.submit()}>
        <div className="grid gap-4 sm:grid-cols-2">
          <NumberField
            {...field}
            name="cap"
            label="Max monthly spend (USD)"
            hint="Pauses your campaigns before they pass it. You switch them on again."
          />
          <NumberField {...field} name="threshold" label="Require approval above (USD/day)" />
        </div>
        <div className="text-sm">
          <p className="font-medium">Hard limits</p>
          <p className="text-ink-soft">Checked before every spending change. Leave any blank to skip it.</p>
        </div>
        <div className="grid gap-4 md:grid-cols-3">
          <NumberField
            {...field}
            name="margin"
            max={100}
            label="Never advertise below margin (%)"
            hint="Stops spending when your gross margin falls under this."
          />
          <NumberField
            {...field}
            name="stock"
            label="Pause when stock falls below"
            hint="Stops paying for traffic to items you cannot ship."
          />
          <NumberField
            {...field}
            name="single"
            label="Ask above this in one change (USD)"
            hint="Separate from your monthly cap — limits any single move."
          />
        </div>
      </Form>
    </Card>
  )
}
