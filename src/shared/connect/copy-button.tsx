/*
 * A small button that copies a given text and shows through its icon and label that it has done
 * so.
 */
import { Check, Copy } from 'lucide-react'
import { Button } from '@/ui/button'
import { useCopy } from '@/ui/use-copy'

interface CopyButtonProps {
  text: string
  title?: string
  copiedLabel?: string
  /** Keeps saying that it has copied, instead of for two seconds. */
  stays?: boolean
  failure?: [title: string, advice: string]
}

export function CopyButton({
  text,
  title,
  copiedLabel = 'Copied',
  stays = false,
  failure = ['Could not copy', 'Select the text and copy it by hand.'],
}: CopyButtonProps) {
  // Null keeps the copied state, while undefined leaves the time to the hook's default.
  const { copy, isCopied } = useCopy(text, { failure, resetAfterMs: stays ? null : undefined })
  return (
    <Button size="sm" title={title} icon={isCopied ? <Check /> : <Copy />} onClick={copy}>
      {isCopied ? copiedLabel : 'Copy'}
    </Button>
  )
}
