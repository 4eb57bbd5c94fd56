import { PromptDialog, type PromptOptions } from '@/ui/prompt-dialog'
import { useRequest } from '@/ui/use-request'

/** Asks for one text from any handler of a screen that shows `dialog` once; null when the person backs out. */
export function usePromptDialog() {
  const { request, ask, settle } = useRequest<PromptOptions, string | null>(null)
  return { prompt: ask, dialog: <PromptDialog request={request} onSettle={settle} /> }
}
