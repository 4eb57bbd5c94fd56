import { useCallback } from 'react'
import { ConfirmDialog, type ConfirmOptions } from '@/ui/confirm-dialog'
import { RESTORE_WINDOW_DAYS } from '@/ui/restore-window'
import { useRequest } from '@/ui/use-request'

export interface ConfirmDeleteOptions {
  /** What kind of record it is, in the singular. */
  noun?: string
  /** What else happens, in whole sentences. */
  effect?: string
  /** No page lists deleted records of this kind. */
  permanent?: boolean
}

export function deleteQuestion(
  name: string,
  { noun = 'record', effect, permanent = false }: ConfirmDeleteOptions = {},
): ConfirmOptions {
  const lists = noun === 'record' ? 'lists' : `${noun}s`
  const outcome = permanent
    ? `This ${noun} will be permanently deleted and cannot be recovered.`
    : `It will be removed from your ${lists} right away. You can restore it for the next ${RESTORE_WINDOW_DAYS} days, under “Deleted” on this page.`
  return {
    title: `Delete ${name}?`,
    confirmLabel: 'Delete',
    tone: 'danger',
    message: effect ? `${effect} ${outcome}` : outcome,
  }
}

/** Asks from any handler of a screen that shows `dialog` once: `if (await confirm({ … })) …` */
export function useConfirmDialog() {
  const { request, ask, settle } = useRequest<ConfirmOptions, boolean>(false)
  const confirmDelete = useCallback(
    (name: string, options?: ConfirmDeleteOptions) => ask(deleteQuestion(name, options)),
    [ask],
  )
  return { confirm: ask, confirmDelete, dialog: <ConfirmDialog request={request} onSettle={settle} /> }
}
