/*
 * Takes a merchant from signing in to a chosen ad account. Once connected without an account, the
 * card holds a picker; choosing one has the backend store it and invalidates the ads data, so that
 * the status comes back with an account id and the picker gives way to the details. Nothing about
 * the choice is kept locally beyond the form.
 */
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { SelectField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { Notice } from '@/ui/notice'
import { adsKey } from '../ads/ads-service'
import { ConnectionCard } from '../ads/connection-card'
import { UnwatchedCapNotice } from '../ads/unwatched-cap-notice'
import { META, type MetaAdsStatus } from './meta-platform'

/**
 * An empty string means nothing chosen, and the schema lets it pass for both fields. For the
 * account it is the disabled button that holds submission back; for the business it is a valid
 * answer.
 */
const schema = z.object({ account: z.string(), business: z.string() })
const HOW_TO_CONNECT =
  "Click Connect, sign in with the Facebook account that manages your advertising, then pick your ad account — that's it. No IDs to copy, nothing to set up in Meta's tools."

/**
 * The two selects are independent: choosing a business doesn't narrow the list of ad accounts, it
 * only goes along with the request.
 */
function AccountPicker({ accounts, businesses }: MetaAdsStatus) {
  const select = useStoreMutation({
    // Choosing the account 'act_1' and "Any business" sends `ad_account_id` 'act_1' and an
    // undefined `business_id`, so the backend isn't given an empty id to look up.
    mutationFn: (storeId, { account, business }: z.infer<typeof schema>) =>
      META.call({
        storeId,
        action: 'select_account',
        ad_account_id: account,
        business_id: business || undefined,
      }),
    invalidates: [adsKey(META)],
    successToast: {
      title: 'Ad account connected',
      description: 'Conversion tracking is set up automatically.',
    },
    errorToast: 'Could not select account',
  })
  const form = useZodForm({
    schema,
    defaultValues: { account: '', business: '' },
    onSubmit: select.mutateAsync,
  })
  // The business select is left out when there are none to offer. An account labelled with its
  // currency reads "Main — EUR (act_1)", and without one "Main (act_1)"; the id tells accounts of
  // the same name apart.
  return (
    <Form form={form}>
      <Notice>
        Connected to Facebook. Pick the ad account to use — we'll set up conversion tracking for it
        automatically.
      </Notice>
      {businesses.length > 0 && (
        <SelectField
          form={form}
          name="business"
          label="Business"
          aside="(optional)"
          options={[
            { value: '', label: 'Any business' },
            ...businesses.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      )}
      <SelectField
        form={form}
        name="account"
        label="Ad account"
        hint={
          !accounts.length &&
          'No ad accounts found yet — they appear here once Meta approves API access for your account.'
        }
        options={[
          { value: '', label: 'Select your account…' },
          ...accounts.map(({ id, name, currency }) => ({
            value: id,
            label: `${name}${currency ? ` — ${currency}` : ''} (${id})`,
          })),
        ]}
      />
      <Button
        type="submit"
        variant="primary"
        className="self-start"
        busy={select.isPending}
        disabled={!form.watch('account')}
      >
        {select.isPending ? 'Setting up…' : 'Use this account'}
      </Button>
    </Form>
  )
}

export function ConnectionTab(status: MetaAdsStatus) {
  const name = usePlatformDisplayName()
  // Being connected and having an account are separate steps, so `connected` can be true while
  // `ad_account_id` is null. The notice about the cap goes away only when both are there.
  const { connected, ad_account_id, pixel_id } = status
  // The stored account may be absent from the list Meta returns. The bare id is then shown in
  // place of "Main (act_1)", so the merchant still sees which account is in use.
  const account = status.accounts.find(({ id }) => id === ad_account_id)
  return (
    <>
      <Notice title="Acceptable-Use terms">
        Connecting Meta Ads means {name} manages your Facebook & Instagram ad campaigns on your behalf, within
        the limits you set. Ads that break Meta's policies can affect the service for everyone, so we screen
        every ad before it goes live.
      </Notice>
      {!(connected && ad_account_id) && <UnwatchedCapNotice platform={META} />}
      <ConnectionCard
        platform={META}
        title={META.title}
        description={connected ? undefined : HOW_TO_CONNECT}
        connectLabel="Connect Meta Ads"
        connected={connected}
      >
        {ad_account_id ? (
          <DetailList
            items={[
              { label: 'Ad account', value: account ? `${account.name} (${account.id})` : ad_account_id },
              { label: 'Conversion tracking (Pixel)', value: pixel_id ?? 'Setting up…' },
            ]}
          />
        ) : (
          <AccountPicker {...status} />
        )}
      </ConnectionCard>
    </>
  )
}
