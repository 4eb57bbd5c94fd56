/*
 * Draws the outcome of an extension run as a status badge and as preformatted blocks for error,
 * output and log. Badge and details are independent of each other, and a block without text
 * disappears.
 */
import { CircleCheck, CircleMinus, CircleX, Clock } from 'lucide-react'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'

/**
 * Kept out of the list because it is the fallback: a status not listed there, such as 'crashed',
 * shows as Error.
 */
const FAILED = { status: 'error', label: 'Error', tone: 'danger', Icon: CircleX } as const
const RUN_STATUS_BADGES = [
  { status: 'ok', label: 'Success', tone: 'success', Icon: CircleCheck },
  { status: 'skipped', label: 'Skipped', tone: 'neutral', Icon: CircleMinus },
  { status: 'timeout', label: 'Timed out', tone: 'warning', Icon: Clock },
] as const

export function RunStatus({ status }: { status: string }) {
  const { label, tone, Icon } = RUN_STATUS_BADGES.find((badge) => badge.status === status) ?? FAILED
  return (
    <Badge tone={tone} icon={<Icon />}>
      {label}
    </Badge>
  )
}

function Block({ title, text, className }: { title: string; text?: string | null; className?: string }) {
  // Covers the empty string too, so an empty log array, which joins to '', leaves no heading
  // behind.
  if (!text) return null
  return (
    <figure className="flex flex-col gap-1">
      <figcaption className="font-medium text-ink-soft text-xs">{title}</figcaption>
      <pre
        className={cn(
          'wrap-anywhere whitespace-pre-wrap rounded-md bg-canvas p-3 text-ink text-xs',
          className,
        )}
      >
        {text}
      </pre>
    </figure>
  )
}

export function RunDetails({
  error,
  output,
  log,
}: {
  error?: string | null
  output?: unknown
  log: string[] | null
}) {
  // Only a null or undefined output is dropped; 0 and false are stringified first and still show.
  return (
    <>
      <Block title="Error" text={error} className="bg-danger-surface text-danger-ink" />
      <Block title="Output" text={output == null ? null : JSON.stringify(output, null, 2)} />
      <Block title="Log" text={log?.join('\n')} />
    </>
  )
}
