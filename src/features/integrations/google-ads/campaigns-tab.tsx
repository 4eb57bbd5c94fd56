/*
 * Lays out the Google campaigns tab: landing address, draft builder, experiments and, once
 * connected, the existing campaigns. Two queries feed it. The storefront answer passes through
 * QueryState into the address card, while the health answer is read directly and only decides
 * whether a notice appears. Confirming an address invalidates the storefront query, so the card is
 * redrawn from a fresh answer.
 */
import { useQuery } from '@tanstack/react-query'
import { Check } from 'lucide-react'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { adsKey, adsQuery } from '../ads/ads-service'
import { CampaignBuilder } from '../ads/campaign-builder'
import { ExistingCampaigns } from '../ads/existing-campaigns'
import { ExperimentsCard, RunAsExperiment } from './experiments'
import { GOOGLE } from './google-platform'

/**
 * ready switches the card between asking for confirmation and showing the address as confirmed;
 * source only adds to the wording, when it is 'store_website'.
 */
type AdsStorefront = { url: string; ready: boolean; source: string }
type AdsAccountHealth = { is_serving: boolean; status_detail?: string }

/**
 * An empty address passes this schema. The submit button holds it back by staying disabled while
 * the trimmed field is empty.
 */
const schema = z.object({ url: z.string().trim() })

function DestinationCard({ storefront }: { storefront: AdsStorefront | null }) {
  const confirm = useStoreMutation({
    // An unchanged address is passed as undefined, so the call then confirms the one already on
    // record; an edited address is sent in full. With no storefront at all, the comparison is
    // against undefined and whatever was typed is sent.
    mutationFn: (storeId, { url }: z.infer<typeof schema>) =>
      GOOGLE.call({
        storeId,
        op: 'confirm_storefront',
        storefront_url: url === storefront?.url ? undefined : url,
      }),
    invalidates: [adsKey(GOOGLE, 'get_storefront')],
    successToast: { title: 'Destination confirmed', description: 'Your ads will send people here.' },
    errorToast: 'Could not save that address',
  })
  // Given as values rather than defaultValues because the storefront can change while the card is
  // mounted, for example when a confirmation triggers a refetch.
  const form = useZodForm({ schema, values: { url: storefront?.url ?? '' }, onSubmit: confirm.mutateAsync })
  return (
    <Card
      title="Where your ads send people"
      description="Everyone who clicks one of your ads lands here. We need you to confirm it before any ad runs, so you never pay for clicks to the wrong page."
    >
      <Form form={form} className="gap-3">
        <div className="flex items-start gap-2">
          <TextField
            form={form}
            name="url"
            label="Store address"
            hideLabel
            className="flex-1"
            placeholder="https://yourstore.example"
          />
          <Button type="submit" busy={confirm.isPending} disabled={!form.watch('url')?.trim()}>
            {storefront?.ready ? 'Update' : 'Confirm'}
          </Button>
        </div>
        {storefront?.ready ? (
          <p className="flex items-center gap-1.5 text-sm text-success-ink">
            <Check aria-hidden="true" className="size-4" />
            Confirmed{storefront.source === 'store_website' && ' — taken from your store details'}
          </p>
        ) : (
          <Notice tone="warning">
            {storefront
              ? 'Check this is right, then confirm it — ads cannot run until you do.'
              : 'Add your store address to start advertising.'}
          </Notice>
        )}
      </Form>
    </Card>
  )
}

export function CampaignsTab({ storeId, connected }: { storeId: string; connected: boolean }) {
  // The storefront inside the answer may be null, which is not a failed query: the card then
  // starts with an empty field and asks for an address.
  const destination = useQuery(
    adsQuery<{ storefront: AdsStorefront | null }>(GOOGLE, storeId, 'get_storefront'),
  )
  // Read without a loading or error state. While it is loading, failed or null, the strict
  // comparison with false below keeps the notice hidden, so a missing notice does not prove that
  // ads are serving.
  const health = useQuery(
    adsQuery<{ health: AdsAccountHealth | null }>(GOOGLE, storeId, 'get_account_health'),
  ).data?.health
  return (
    <>
      {health?.is_serving === false && (
        <Notice tone="danger" title="Your ads are not running">
          {health.status_detail || 'Your advertising account needs attention.'} Sort this out with the
          advertising platform — until it is fixed, nothing you set up here will be shown.
        </Notice>
      )}
      <QueryState query={destination}>{(data) => <DestinationCard {...data} />}</QueryState>
      <CampaignBuilder
        platform={GOOGLE}
        draftActions={(draft) => draft.variants.length > 1 && <RunAsExperiment draft={draft} />}
      />
      <ExperimentsCard storeId={storeId} />
      {connected && <ExistingCampaigns platform={GOOGLE} />}
    </>
  )
}
