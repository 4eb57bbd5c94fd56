/*
 * Lets a save await the recount dialog's answers. The key includes each variant's stock, so asking
 * again after a change starts a new form instead of keeping old entries.
 */
import { useRequest } from '@/ui/use-request'
import type { CountAnswers, CountQuestion } from './recount'
import { RecountDialog } from './recount-dialog'

/** `askCounts` opens `recountDialog`, which the screen renders once. */
export function useRecount() {
  const { request, ask, settle } = useRequest<CountQuestion[], CountAnswers | null>(null)
  return {
    askCounts: ask,
    recountDialog: request && (
      <RecountDialog
        key={request.map(({ variant_id, stock }) => `${variant_id} ${stock}`).join()}
        questions={request}
        onSettle={settle}
      />
    ),
  }
}
