import { useCallback } from 'react'
import { ConfirmDialog, type ConfirmOptions } from '@/ui/confirm-dialog'
import { RESTORE_WINDOW_DAYS } from '@/ui/restore-window'
import { useRequest } from '@/ui/use-request'

export interface ConfirmDeleteOptions {
  /** What kind of record it is, in the singular. */
  noun?: string
  /** What happens, in whole sentences, where it is more than that the record leaves its list. */
  effect?: string
  /** No page lists deleted records of this kind. */
  permanent?: boolean
}

/** For a page that lists deleted records, as a filter or below its list. */
export const RESTORE_HINT = `You can restore it for the next ${RESTORE_WINDOW_DAYS} days, under “Deleted” on this page.`

export function deleteQuestion(
  name: string,
  { noun = 'record', effect, permanent = false }: ConfirmDeleteOptions = {},
): ConfirmOptions {
  const lists = noun === 'record' ? 'lists' : `${noun}s`.replace(/ys$/, 'ies')
  const message = permanent
    ? `This ${noun} will be permanently deleted.`
    : `It will be removed from your ${lists} right away.`
  return {
    title: `Delete ${name}?`,
    message: effect ?? message,
    confirmLabel: 'Delete',
    tone: 'danger',
    undo: permanent ? null : RESTORE_HINT,
  }
}

const disconnectQuestion = (
  name: string,
  message = 'What was stored to reach it is deleted.',
): ConfirmOptions => ({
  title: `Disconnect ${name}?`,
  message,
  confirmLabel: 'Disconnect',
  tone: 'danger',
  undo: 'You can connect it again.',
})

const discardQuestion = (changes: string): ConfirmOptions => ({
  title: 'Leave without saving?',
  message: `${changes} will be lost.`,
  confirmLabel: 'Discard changes',
  tone: 'danger',
  undo: null,
})

/** Asks from any handler of a screen that shows `dialog` once: `if (await confirm({ … })) …` */
export function useConfirmDialog() {
  const { request, ask, settle } = useRequest<ConfirmOptions, boolean>(false)
  const confirmDelete = useCallback(
    (name: string, options?: ConfirmDeleteOptions) => ask(deleteQuestion(name, options)),
    [ask],
  )
  const confirmDisconnect = useCallback(
    (name: string, message?: string) => ask(disconnectQuestion(name, message)),
    [ask],
  )
  const confirmDiscard = useCallback((changes = 'What you entered') => ask(discardQuestion(changes)), [ask])
  return {
    confirm: ask,
    confirmDiscard,
    confirmDelete,
    confirmDisconnect,
    dialog: <ConfirmDialog request={request} onSettle={settle} />,
  }
}
