/*
 * Drafts an ad campaign from a goal, an optional promotion and a description, and shows the draft
 * for reading. There are two routes from the same form values: the assistant buttons compose a
 * prompt and open the assistant panel, while the submit button sends the values to the campaign
 * builder. Only the second route yields a draft on this page. The draft is held in the mutation's
 * result and is not stored here; the caller can add its own actions beneath it.
 */
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import * as z from 'zod'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { useAssistantEnabled } from '@/services/assistant/use-assistant-enabled'
import {
  AD_CAMPAIGN_STARTERS,
  AD_GOALS,
  composeAdCampaignPrompt,
  composeAdStarterPrompt,
} from '@/services/integrations/ad-prompts'
import { CheckboxField, SelectField, TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import type { AdPlatform } from './ad-platform'
import { type AdCampaignDraft, buildAdCampaign, promotionsQuery } from './ads-service'

/**
 * The allowed goals are taken from AD_GOALS, the same list that fills the select, so the options
 * and the validation cannot drift apart. An empty promotionId is valid and means that no promotion
 * is featured.
 */
const schema = z.object({
  goal: z.enum(AD_GOALS.map(({ value }) => value)),
  promotionId: z.string(),
  search: z.boolean(),
  description: z.string(),
})

interface CampaignBuilderProps {
  platform: AdPlatform
  /**
   * Receives the draft on show and returns the controls to place under it. Without it the draft is
   * display only.
   */
  draftActions?: (draft: AdCampaignDraft) => ReactNode
}

export function CampaignBuilder({ platform, draftActions }: CampaignBuilderProps) {
  const assistant = useAssistantDisplayName()
  const panel = useAssistantPanel()
  const canAsk = useAssistantEnabled()
  // An empty list stands in while promotions load or if they fail. The promotion select is then
  // left out, and a campaign can still be built without one.
  const promotions = useQuery(promotionsQuery(useStoreId())).data ?? []
  const build = useStoreMutation({
    // The select uses an empty string for no promotion, and this turns it into undefined so that
    // the builder is not handed an empty id.
    mutationFn: (storeId, values: z.infer<typeof schema>) =>
      buildAdCampaign(platform, storeId, { ...values, promotionId: values.promotionId || undefined }),
    successToast: ({ grounding_used }) => ({
      title: 'Campaign drafted',
      description: `Grounded on ${grounding_used}.`,
    }),
    errorToast: 'Build failed',
  })
  // The default goal must remain one of the AD_GOALS values, or the schema would refuse an
  // untouched form. The look-up of best practices starts switched on, although its label says that
  // it costs more.
  const form = useZodForm({
    schema,
    defaultValues: { goal: 'maximize_profit', promotionId: '', search: true, description: '' },
    onSubmit: build.mutateAsync,
  })
  // Watching the whole form renders this component again on every edit, so the assistant buttons
  // always compose from what is currently typed. They do not go through submit, and so not through
  // the schema either.
  const values = form.watch()
  // The prompt needs the promotion's name as well as its id. The name is undefined when nothing is
  // selected, or when the id is not in the loaded list.
  const wishes = { ...values, promotionName: promotions.find(({ id }) => id === values.promotionId)?.name }
  // Undefined until a build has succeeded, which keeps the draft card hidden. Editing the form
  // afterwards does not change the draft, so the card can describe earlier values than those in
  // the fields.
  const draft = build.data?.draft
  // The two routes have different conditions. Assistant buttons need only the assistant to be
  // enabled and work with an empty description. Generate does not depend on the assistant but
  // needs a description that is more than spaces. The trim is used for that check alone: text such
  // as " red shoes " enables the button and is sent with its spaces. Variants use their label as
  // the React key, so labels within a draft need to be distinct.
  return (
    <>
      <Card
        title="Build a campaign"
        actions={
          <Button
            icon={<Sparkles />}
            disabled={!canAsk}
            onClick={() => panel.open(composeAdCampaignPrompt({ ...wishes, provider: platform.network }))}
          >
            Build with {assistant}
          </Button>
        }
      >
        <Form form={form}>
          <div className="flex flex-wrap gap-2">
            {Object.entries(AD_CAMPAIGN_STARTERS).map(([label, text]) => (
              <Button
                key={label}
                size="sm"
                disabled={!canAsk}
                onClick={() => panel.open(composeAdStarterPrompt(text(platform.network), wishes))}
              >
                {label}
              </Button>
            ))}
          </div>
          <div className="grid gap-4 sm:grid-cols-2">
            <SelectField form={form} name="goal" label="Goal" options={AD_GOALS} />
            {promotions.length > 0 && (
              <SelectField
                form={form}
                name="promotionId"
                label="Feature a promotion"
                aside="(optional)"
                options={[
                  { value: '', label: 'No promotion' },
                  ...promotions.map(({ id, name, value, status }) => ({
                    value: id,
                    label: `${name} — ${value} (${status})`,
                  })),
                ]}
              />
            )}
          </div>
          <CheckboxField
            form={form}
            name="search"
            label={`Look up ${platform.company}'s latest ad best practices (costs a little more)`}
          />
          <TextareaField
            form={form}
            name="description"
            label="Description"
            rows={3}
            placeholder="Describe what you want to advertise and to whom…"
          />
          <Button
            type="submit"
            variant="primary"
            className="self-start"
            busy={build.isPending}
            disabled={!values.description.trim()}
          >
            {build.isPending ? 'Building…' : 'Generate campaign'}
          </Button>
        </Form>
      </Card>
      {draft && (
        <Card
          title={draft.campaign.name}
          description={`${draft.campaign.type} · ${draft.campaign.daily_budget_usd} USD/day`}
        >
          <div className="flex flex-col gap-3 text-sm">
            <p>{draft.goal_alignment}</p>
            {draft.variants.map(({ label, headlines, descriptions }) => (
              <div key={label} className="rounded-md border border-line p-3">
                <p className="text-ink-soft text-xs">Variant {label}</p>
                <p className="font-medium">{headlines.join(' · ')}</p>
                <p>{descriptions.join(' ')}</p>
              </div>
            ))}
            <p className="whitespace-pre-line">{draft.notes}</p>
            <p className="text-ink-soft">
              Review, then publish from your connected account. Every ad is policy-screened before it goes
              live.
            </p>
            {draftActions?.(draft)}
          </div>
        </Card>
      )}
    </>
  )
}
