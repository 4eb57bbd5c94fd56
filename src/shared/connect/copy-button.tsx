import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/ui/button'
import { toastError } from '@/ui/toast'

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
  const [copied, setCopied] = useState<string | null>(null)
  useEffect(() => {
    if (copied === null || stays) return
    const timer = setTimeout(() => setCopied(null), 2000)
    return () => clearTimeout(timer)
  }, [copied, stays])

  async function copy() {
    try {
      await navigator.clipboard.writeText(text)
      setCopied(text)
    } catch {
      toastError(...failure)
    }
  }
  return (
    <Button size="sm" title={title} icon={copied === text ? <Check /> : <Copy />} onClick={copy}>
      {copied === text ? copiedLabel : 'Copy'}
    </Button>
  )
}
