/*
 * Holds the state and the server calls behind the campaign buttons, and hands them to the page as
 * a create function, a set of row actions and the dialogs to render. Opening the editor stores a
 * campaign id, which the save carries along and which later decides whether that editor may close.
 * Sending and deleting go through a confirmation first and start their mutation only if the user
 * agrees. The mutations name the marketing keys to invalidate, so the lists and figures can follow
 * the change.
 */
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type Campaign, deleteCampaign, sendCampaign } from '@/services/marketing/campaigns-service'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { MARKETING_KEYS, saveCampaign } from '../marketing-service'
import { CampaignFormModal } from './campaign-form-modal'

/** Creating, editing, sending and deleting campaigns. Render `dialogs` once. */
export function useCampaignActions() {
  // Null means closed. The id is kept apart from the campaign because a new campaign has an id
  // before it has a record.
  const [editor, setEditor] = useState<{ id: string; campaign: Campaign | null } | null>(null)
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const { confirm, confirmDelete, dialog } = useConfirmDialog()

  const save = useStoreMutation({
    mutationFn: saveCampaign,
    invalidates: MARKETING_KEYS,
    // Closes the editor only if it still shows the campaign that was saved. If the user has closed
    // it and opened another one while the save was running, that one stays open.
    onSuccess: (_, { id }) => setEditor((open) => (open?.id === id ? null : open)),
    successToast: ({ isBudgetPosted }, { campaign }) =>
      !isBudgetPosted && {
        variant: 'warning',
        title: campaign
          ? 'Campaign updated but budget adjustment failed. Please check accounting setup.'
          : 'Campaign created but budget allocation failed. Please check accounting setup.',
      },
    errorToast: 'Could not save campaign',
  })

  const remove = useStoreMutation({
    mutationFn: (storeId, id: string) => deleteCampaign(id, storeId),
    invalidates: MARKETING_KEYS,
    successToast: 'Campaign deleted',
    errorToast: 'Could not delete campaign',
  })

  // The key is renewed only after a send that succeeded. A repeat after an error therefore asks
  // for the key of the same campaign with no renewal in between.
  const retry = useRetryKey()
  const send = useStoreMutation({
    mutationFn: (storeId, id: string) => sendCampaign(id, storeId, retry.keyFor(id)),
    invalidates: MARKETING_KEYS,
    onSuccess: retry.renew,
    // A call that succeeds may still have sent nothing, so `dispatched` decides between the two
    // messages, and the server's reason is shown in either case when there is one.
    successToast: ({ dispatched, channels, reason }) =>
      dispatched
        ? {
            variant: 'success',
            title: 'Campaign sent',
            description: `Handed to your provider for ${channels?.join(' and ') || 'delivery'}.${reason ? ` ${reason}` : ''}`,
          }
        : {
            variant: 'info',
            title: 'Campaign not sent',
            description: reason || 'Your provider had nothing to deliver.',
          },
    errorToast: 'Could not send campaign',
  })

  const askToSend = async ({
    id,
    name,
    channels,
    applies_to: place,
    budget,
    budget_spent: spent,
    discount_value: value,
    target_audience: target,
    last_sent_at: sentAt,
  }: Campaign) => {
    const breadth = target ? `, not only to "${target}"` : ''
    const left = (budget ?? 0) - (spent ?? 0)
    // The budget also counts as used up when it cannot cover one more discount: with a budget of
    // 100, 96 spent and a fixed discount of 5, the 4 left are too few. Missing amounts count as 0,
    // so a campaign without a budget is used up too.
    const isUsedUp = left <= 0 || left < (value ?? 0)
    // The sales channel is looked at first, so an online campaign gives that reason even when its
    // budget is gone as well.
    const obstacle = place === 'online' ? 'online orders get none' : isUsedUp && 'its budget is used up'
    const discount = obstacle ? ` It names no discount, since ${obstacle}.` : ''
    // A repeat is allowed, but the user is told the date of the last send, in the store's time
    // zone.
    const earlier = sentAt
      ? ` They were sent it on ${formatStoreDate(sentAt, timeZone)}, and would get it once more.`
      : ''
    const isConfirmed = await confirm({
      title: `Send "${name}"?`,
      message: `This hands the campaign to your marketing provider, which sends it by ${(channels ?? []).join(' and ')} to the customers who have opted in${breadth}.${discount} It cannot be recalled.${earlier}`,
      confirmLabel: 'Send campaign',
    })
    if (isConfirmed) send.mutate(id)
  }

  const askToDelete = async ({ id, name, budget_posted }: Campaign) => {
    // Only an amount that was actually posted to the books is mentioned as a refund.
    const refund =
      budget_posted > 0
        ? ` Its prepaid budget of ${formatPrice(budget_posted)} goes back to the bank in your books.`
        : ''
    const effect = `Its discount ends and its figures leave your reports.${refund}`
    if (await confirmDelete(`"${name}"`, { noun: 'campaign', effect })) remove.mutate(id)
  }

  return {
    // The id is made when the editor opens, not when it saves, so submitting again after a failure
    // uses the same id.
    create: () => setEditor({ id: newId(), campaign: null }),
    rowActions: {
      onEdit: (campaign: Campaign) => setEditor({ id: campaign.id, campaign }),
      onSend: askToSend,
      onDelete: askToDelete,
      deletingId: remove.pendingInput,
      sendingId: send.pendingInput,
    },
    dialogs: (
      <>
        {dialog}
        {editor && (
          <CampaignFormModal
            campaign={editor.campaign}
            onSubmit={(values) => save.mutateAsync({ ...editor, values })}
            onClose={() => setEditor(null)}
          />
        )}
      </>
    ),
  }
}
