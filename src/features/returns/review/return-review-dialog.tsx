/*
 * Opens one return for review, with its details in the body and the next step in the footer. The
 * record is loaded by store and id, and its status, credit offer and order payment decide which
 * button the footer offers. Closing from the frame, the Close button, a finished exchange or
 * finished processing takes the same path through the details guard. Approving does not close the
 * dialog, so processing can follow in the same place.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { useDetailsGuard } from '@/shared/custom-fields/use-details-guard'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Select } from '@/ui/select'
import { ChannelBadge, ReturnStatusBadge } from '../return-badges'
import type { ProcessType } from '../return-decisions-service'
import { defaultProcessType, isExchangeOrOffer, isUnnamedCredit } from '../return-rules'
import { type ReturnView, returnQuery } from '../returns-service'
import { useReturnActions } from '../use-return-actions'
import { useReturnProcessing } from '../use-return-processing'
import { ReturnDetails } from './return-details'

/**
 * Both values must stay valid process types, because the chosen one is passed on to processing as
 * it is.
 */
const PROCESS_TYPES = [
  { value: 'refund', label: 'Refund' },
  { value: 'store_credit', label: 'Store credit' },
]

/**
 * Picks the footer's main action by testing the cases in order: completed, pending, approved with
 * a refund as the sole outcome, and last an open choice between refund and store credit. The hooks
 * come before the first return because React needs them to run in the same order on each render.
 */
function NextStep({ record, onClose }: { record: ReturnView; onClose: () => void }) {
  const { approve } = useReturnActions()
  // `hasMore` is true when money is still to be sent or a new gift card handed over, and the
  // dialog then stays open. With `to_send` 20 the `||` stops there; with nothing to send and no
  // new card it goes on to `onClose`.
  const processing = useReturnProcessing((_, hasMore) => hasMore || onClose())
  // The default is read from the record at mount only, so a refetch while the dialog is open does
  // not overwrite what the user picked.
  const [type, setType] = useState<ProcessType>(defaultProcessType(record))
  const { id, status } = record

  if (status === 'processed')
    return (
      <Badge tone="success" className="self-center">
        Return completed
      </Badge>
    )
  // Approval is sent without a confirmation. Paying out is a separate step, offered once the
  // record comes back as approved.
  if (status === 'pending') {
    return (
      <Button variant="primary" busy={approve.isPending} onClick={() => approve.mutate(id)}>
        Approve entire return
      </Button>
    )
  }
  // The customer was offered store credit and asked for the money instead.
  const isDeclined = record.credit_offer_status === 'refund_requested'
  // The type is fixed to refund here, whatever the select's default would be. This test must stay
  // above the next one, which returns null for a record with a credit offer status and would leave
  // a declined offer without a button.
  if (status === 'approved' && (isDeclined || record.online_order?.payment_status === 'refunded')) {
    return (
      <>
        <Button
          variant="primary"
          busy={processing.busyId === id}
          onClick={() => processing.ask({ id, type: 'refund' })}
        >
          Process return
        </Button>
        {processing.dialog}
      </>
    )
  }
  // Exchanges, offers and records with some other credit offer status get no button here. What
  // gets past this line is an approved return still free to be paid either way.
  if (status !== 'approved' || isExchangeOrOffer(record) || record.credit_offer_status) return null
  // Without a customer there is no select, and the default type chosen at mount is used. An
  // exchange that reaches this point is passed as failed, so the confirmation can say that
  // processing it sells nothing.
  return (
    <>
      {record.customer_id && (
        <Select
          aria-label="Process as"
          className="w-auto"
          options={PROCESS_TYPES}
          value={type}
          onValueChange={(value) => setType(value === 'refund' ? value : 'store_credit')}
        />
      )}
      <Button
        variant="primary"
        busy={processing.busyId === id}
        onClick={() =>
          processing.ask({
            id,
            type,
            isFailedExchange: record.return_type === 'exchange',
            isUnnamedCredit: isUnnamedCredit(record),
          })
        }
      >
        {`Process ${humanizeSnakeCase(type)}`}
      </Button>
      {processing.dialog}
    </>
  )
}

/**
 * The title, badges and footer read the record directly and so must cope with it being undefined
 * while it loads. The body leaves loading and errors to `QueryState` and handles an empty result
 * itself.
 */
export function ReturnReviewDialog({ returnId, onClose }: { returnId: string; onClose: () => void }) {
  const query = useQuery(returnQuery(useStoreId(), returnId))
  const record = query.data
  const { details, leave, dialog } = useDetailsGuard()
  // Hands `onClose` to the guard instead of calling it. A new way of closing should use this too,
  // or it would skip the guard for the custom details.
  const close = () => leave(onClose)
  return (
    <>
      <Dialog
        size="lg"
        onClose={close}
        title={`Return ${record?.return_number ?? ''}`}
        description={
          record && (
            <span className="flex items-center gap-3">
              <ReturnStatusBadge status={record.status} />
              <ChannelBadge channel={record.channel} />
            </span>
          )
        }
        footer={
          <>
            <Button onClick={close}>Close</Button>
            {record && <NextStep record={record} onClose={close} />}
          </>
        }
      >
        <QueryState
          query={query}
          loading={<ListRowsSkeleton rows={4} />}
          errorTitle="Could not load this return"
        >
          {(record) =>
            record ? (
              <ReturnDetails record={record} details={details} onExchanged={close} />
            ) : (
              <EmptyState
                title="Return not found"
                description="It was deleted, or belongs to another store."
              />
            )
          }
        </QueryState>
      </Dialog>
      {dialog}
    </>
  )
}
