/*
 * Shows whether a merchant's store sells wholesale and, when it doesn't, lets the agency ask for
 * that. `CommerceModelCard` picks the view from `store` and `request`: badges for a wholesale
 * store, a notice with a withdraw button for a pending request, and the request form otherwise.
 * Submitting and withdrawing both invalidate the agency's clients key. No outcome is kept in local
 * state, so the card changes its view only when its props do.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate } from '@/foundation/locale/dates'
import { SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { VENDOR_TYPE_LABELS, WHOLESALE_VENDOR_TYPE_OPTIONS } from '@/shared/options/vendor-types'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useAgency } from '../use-agency'
import {
  type AgencyClientDetail,
  clientsKey,
  requestClientWholesaleConversion,
  withdrawClientWholesaleConversion,
} from './merchants-service'

/**
 * The detail can come without a store. These components take it as present, so whoever renders the
 * card has to settle the null case first.
 */
type ClientStore = NonNullable<AgencyClientDetail['store']>
type WholesaleConversionRequest = NonNullable<AgencyClientDetail['conversion_request']>

/**
 * Labels come from `VENDOR_TYPE_LABELS`, and `vendorLabel` searches this same list, so a type
 * reads the same in the select, the badge and the notice.
 */
const CONVERSION_VENDOR_TYPES = WHOLESALE_VENDOR_TYPE_OPTIONS.map(({ value }) => ({
  value,
  label: VENDOR_TYPE_LABELS[value],
}))

/**
 * A type outside the wholesale options is shown as its raw value, so the badge and the notice
 * still have something to print.
 */
const vendorLabel = (type: string | null) =>
  CONVERSION_VENDOR_TYPES.find(({ value }) => value === type)?.label ?? type

/**
 * Keys are the exact error messages that a refused request comes back with. A message that isn't
 * listed here reaches the toast unchanged.
 */
const REFUSALS: Record<string, string> = {
  request_already_open: 'A request for this merchant is already open.',
  already_wholesale: 'This merchant already sells wholesale.',
}

/**
 * The mutation takes the parsed output, not the raw field text, so `optionalText` has to yield the
 * `string | null` that `requestClientWholesaleConversion` expects.
 */
const schema = z.object({ vendorType: z.string(), rationale: optionalText() })

function RequestForm({ store }: { store: ClientStore }) {
  // A failed request goes through `REFUSALS`: `already_wholesale` turns into a full sentence,
  // while an unlisted message is its own description.
  const submit = useAppMutation({
    // Spreading `values` after `storeId` can't replace the id, since the schema has no such field.
    mutationFn: (values: z.output<typeof schema>) =>
      requestClientWholesaleConversion({ storeId: store.id, ...values }),
    invalidates: [clientsKey(useAgency().agency.id)],
    successToast: {
      title: 'Request submitted',
      description: 'We review the store’s trading history and will email you the decision.',
      variant: 'success',
    },
    errorToast: ({ message }) => ({
      title: 'Could not submit request',
      description: REFUSALS[message] ?? message,
    }),
  })
  // `vendorType` starts as 'wholesaler', which has to stay among `CONVERSION_VENDOR_TYPES` for the
  // select to show a chosen option.
  const form = useZodForm({
    schema,
    defaultValues: { vendorType: 'wholesaler', rationale: '' },
    onSubmit: submit.mutateAsync,
  })
  return (
    <>
      <Form form={form} className="md:flex-row md:items-end">
        <SelectField
          form={form}
          name="vendorType"
          label="Business type"
          options={CONVERSION_VENDOR_TYPES}
          className="md:w-48"
        />
        <TextField
          form={form}
          name="rationale"
          label="Why this merchant (optional)"
          placeholder="What they sell, and who they sell to"
          maxLength={1000}
          className="flex-1"
        />
        <Button type="submit" busy={submit.isPending} disabled={!store.is_active}>
          Request wholesale
        </Button>
      </Form>
      <p className="mt-3 text-ink-faint text-xs">
        We review the store’s trading history and may email you for more detail. This adds wholesale to a
        merchant already trading with you. Being listed as a verified supplier is a separate review.
      </p>
    </>
  )
}

function UnderReview({ request }: { request: WholesaleConversionRequest }) {
  const { confirm, dialog } = useConfirmDialog()
  // The mutation's input is the bare request id, which is why `askToWithdraw` passes `request.id`
  // and not the request.
  const withdraw = useAppMutation({
    mutationFn: withdrawClientWholesaleConversion,
    invalidates: [clientsKey(useAgency().agency.id)],
    successToast: 'Request withdrawn',
    errorToast: 'Could not withdraw',
  })
  async function askToWithdraw() {
    const isConfirmed = await confirm({
      title: 'Withdraw this request?',
      message: 'The request will be removed from review.',
      confirmLabel: 'Withdraw request',
      tone: 'danger',
      undo: 'You can submit a new one later.',
    })
    // Declining the dialog leaves the request as it was. `mutate` reports a failure through the
    // error toast, so this click handler has no promise to catch.
    if (isConfirmed) withdraw.mutate(request.id)
  }
  // `dialog` has to stay in this tree, because the question that `confirm` waits on is drawn
  // there. The closing sentence depends on `agency_id`: without one, the merchant made the request
  // and gets the email.
  return (
    <>
      <Notice
        title="Under review"
        action={
          <Button busy={withdraw.isPending} onClick={askToWithdraw}>
            Withdraw
          </Button>
        }
      >
        {`Requested ${formatStoreDate(request.requested_at)} as ${vendorLabel(request.vendor_type)}. `}
        {request.agency_id
          ? 'We will email you the decision.'
          : 'The merchant asked for it, and we will email them the decision.'}
      </Notice>
      {dialog}
    </>
  )
}

export function CommerceModelCard({
  store,
  request,
}: {
  store: ClientStore
  /**
   * Null when there is no request to show, which leads to the plain form.
   */
  request: WholesaleConversionRequest | null
}) {
  // Tested before the request is looked at, so a store that already sells wholesale shows neither
  // the form nor a notice, whatever status its last request has.
  if (store.b2b_enabled)
    return (
      <Card
        title="Commerce model"
        description={`This merchant sells wholesale to business buyers${store.wholesale_only ? '.' : ', alongside retail.'}`}
      >
        <div className="flex gap-2">
          <Badge tone="brand">Wholesale</Badge>
          {store.vendor_type && <Badge>{vendorLabel(store.vendor_type)}</Badge>}
        </div>
      </Card>
    )
  // A rejected request shows the notes and also the form, so the agency can ask again. A pending
  // one replaces the form, which keeps a second request from being started here. A null request or
  // another status gives the form alone.
  return (
    <Card
      title="Commerce model"
      description="This merchant sells retail. Wholesale adds quotes, purchase orders and invoicing on terms."
    >
      {request?.status === 'rejected' && (
        <Notice tone="warning" title="Previous request declined" className="mb-4">
          {request.review_notes}
        </Notice>
      )}
      {request?.status === 'pending' ? <UnderReview request={request} /> : <RequestForm store={store} />}
    </Card>
  )
}
