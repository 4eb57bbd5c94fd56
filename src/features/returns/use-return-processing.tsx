import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { type ProcessType, previewReturn } from './return-decisions-service'
import { returnQuestion, unnamedCreditAdvice } from './return-question'
import { useReturnActions } from './use-return-actions'

interface Choice {
  id: string
  type: ProcessType
  /** Other goods can still be chosen for it. */
  isExchange?: boolean
  /** They were, or could have been, but an exchange must be even. */
  isFailedExchange?: boolean
  isUnnamedCredit?: boolean
}

/**
 * Processes a return once the user has confirmed what it pays. `onDone` learns whether something is left to do for them: a
 * refund to send, or a new gift card to hand over.
 */
export function useReturnProcessing(onDone: (id: string, hasMore: boolean) => void) {
  const { formatPrice } = useCurrency()
  const { process } = useReturnActions()
  const { confirm, dialog } = useConfirmDialog()
  const preview = useStoreMutation({
    mutationFn: (storeId, { id }: Choice) => previewReturn(storeId, id),
    errorToast: 'Could not process return',
  })
  const ask = (choice: Choice) =>
    preview.mutate(choice, {
      onSuccess: async (found) => {
        const question = returnQuestion(found, choice.type, formatPrice)
        const creditAdvice = choice.isUnnamedCredit && unnamedCreditAdvice(found, formatPrice)
        const message = choice.isExchange ? (
          <>
            {question.message} <strong>To give other goods for it instead,</strong> press Cancel and choose
            them under View Details.
          </>
        ) : choice.isFailedExchange && !found.is_online ? (
          <>
            {question.message} <strong>This sells nothing:</strong> if the customer takes other goods for it,
            sell them at the till.
          </>
        ) : creditAdvice ? (
          <>
            {question.message} <strong>To give store credit instead,</strong> {creditAdvice}
          </>
        ) : (
          question.message
        )
        if (!(await confirm({ ...question, message }))) return
        process.mutate(
          { ...choice, amount: found.amount, isSentByPlatform: found.by_platform },
          {
            onSuccess: ({ to_send, gift_card_code }) =>
              onDone(choice.id, to_send > 0 || (gift_card_code !== null && !found.gift_card_code)),
          },
        )
      },
    })
  return { ask, busyId: (preview.pendingInput ?? process.pendingInput)?.id, dialog }
}
