/*
 * Lets a store without wholesale ask for it, and shows how far an earlier request has got. A
 * request that is neither rejected nor withdrawn leads to the status card; no request, a rejected
 * one or a withdrawn one leads to the form. A submitted form is checked against the schema and
 * sent through the store mutation, which then invalidates 'wholesale-request' so that the status
 * card can take the form's place. Neither view keeps its own copy of the request: both draw what
 * the query hands down.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleAlert, CircleCheck, Clock } from 'lucide-react'
import * as z from 'zod'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { VENDOR_TYPES, WHOLESALE_VENDOR_TYPE_OPTIONS } from '@/shared/options/vendor-types'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import {
  explainWholesaleRefusal,
  requestWholesaleConversion,
  type WholesaleConversionRequest,
  wholesaleRequestQuery,
} from './wholesale-request-service'

/**
 * The form holds the choice as a plain string; the pipe narrows it to VENDOR_TYPES on validation,
 * so a value outside that list fails instead of being sent.
 */
const schema = z.object({ vendorType: z.string().pipe(z.enum(VENDOR_TYPES)), rationale: optionalText() })

export function WholesaleAccessRequestCard() {
  const isWholesale = useB2BEnabled()
  // Hooks must run in the same order on every render, so the query is created before the early
  // return below, and enabled keeps it from fetching when wholesale is already on.
  const query = useQuery({ ...wholesaleRequestQuery(useStoreId()), enabled: !isWholesale })
  if (isWholesale) return null
  return (
    <QueryState query={query} loading={null} errorTitle="Could not load your wholesale request">
      {(request) =>
        request && !['rejected', 'withdrawn'].includes(request.status) ? (
          <RequestStatus request={request} />
        ) : (
          <RequestForm rejected={request?.status === 'rejected' ? request : null} />
        )
      }
    </QueryState>
  )
}

/**
 * Two statuses are tested and whatever is left reads as approved. The caller must therefore keep
 * rejected and withdrawn requests out, and a new status needs a branch of its own here.
 */
function describeStatus({ status, clarification_reason }: WholesaleConversionRequest) {
  // The || covers an empty reason as well as null: both fall back to the hint about email.
  if (status === 'needs_clarification')
    return {
      icon: <CircleAlert className="text-warning-ink" />,
      heading: 'We need a little more from you',
      text: clarification_reason || 'We have asked for more detail — check your email.',
    }
  if (status === 'pending')
    return {
      icon: <Clock className="text-ink-faint" />,
      heading: 'Your wholesale request is with us',
      text: 'We look at what your store has actually been doing rather than asking you to prove it twice. We will email you either way.',
    }
  return {
    icon: <CircleCheck className="text-success-ink" />,
    heading: 'Wholesale approved',
    text: 'Wholesale is on for this store. You will find Buyer Accounts, Quotes and Price Lists in the menu.',
  }
}

function ReviewNotes({ request }: { request: WholesaleConversionRequest }) {
  // Null and empty notes both draw nothing, so callers can place this without a check of their
  // own.
  if (!request.review_notes) return null
  return (
    <p>
      <span className="text-ink-faint">Note:</span> {request.review_notes}
    </p>
  )
}

function RequestStatus({ request }: { request: WholesaleConversionRequest }) {
  const { icon, heading, text } = describeStatus(request)
  return (
    <Card>
      <div className="flex gap-3 text-sm [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0">
        {icon}
        <div className="flex flex-col gap-1">
          <h3 className="font-semibold">{heading}</h3>
          <p className="text-ink-soft">{text}</p>
          <ReviewNotes request={request} />
        </div>
      </div>
    </Card>
  )
}

/**
 * A rejected request adds a panel with its notes above the fields. Null leaves the panel out, and
 * the caller passes null for a withdrawn request too, so that one gets the plain form.
 */
function RequestForm({ rejected }: { rejected: WholesaleConversionRequest | null }) {
  const send = useStoreMutation({
    mutationFn: requestWholesaleConversion,
    invalidates: [['wholesale-request']],
    successToast: { title: 'Request sent', description: 'We will look at your store and come back to you.' },
    // The error's message may hold a refusal code, which is turned into a sentence here; other
    // messages are shown as they came.
    errorToast: (error) => ({
      title: 'Could not send the request',
      description: explainWholesaleRefusal(error),
    }),
  })
  // mutateAsync returns a promise, which mutate would not, so the form has something to wait on
  // and a failed request reaches it as a rejection.
  const form = useZodForm({
    schema,
    defaultValues: { vendorType: 'wholesaler', rationale: '' },
    onSubmit: send.mutateAsync,
  })
  return (
    <Card
      title="Sell to other businesses"
      description="Add wholesale to this store — per-buyer pricing, quotes, purchase orders and invoicing on terms — while carrying on selling to shoppers. You keep your catalog, customers and books; nothing moves."
    >
      <Form form={form} className="text-sm">
        <p className="text-ink-soft">
          Because this store is already trading, we look at it before switching wholesale on. That is usually
          quick, and we email you either way.
        </p>
        {rejected && (
          <div className="flex flex-col gap-1 rounded-lg bg-canvas p-3">
            <p>A previous request was not taken forward.</p>
            <ReviewNotes request={rejected} />
            <p>You can ask again.</p>
          </div>
        )}
        <div className="grid gap-x-8 gap-y-5 md:grid-cols-2">
          <SelectField
            form={form}
            name="vendorType"
            label="What kind of business are you?"
            options={WHOLESALE_VENDOR_TYPE_OPTIONS}
          />
          <TextField
            form={form}
            name="rationale"
            label={
              <>
                Who do you sell to? <span className="font-normal text-ink-faint">(optional)</span>
              </>
            }
            maxLength={1000}
            placeholder="e.g. four cafés and a hotel group"
          />
        </div>
        <Button type="submit" className="self-start" busy={form.isSubmitting}>
          {form.isSubmitting ? 'Sending…' : 'Ask to sell wholesale'}
        </Button>
      </Form>
    </Card>
  )
}
