import { Button } from '@/ui/button'
import { Spinner } from '@/ui/spinner'

/** It is the customer's turn, unless the cashier gives up. */
export function Waiting({
  text,
  stop = 'Stop waiting',
  onStop,
}: {
  text: string
  stop?: string
  onStop: () => void
}) {
  return (
    <div className="flex w-full items-center justify-between gap-3">
      <p role="status" className="flex items-center gap-2 text-ink-soft">
        <Spinner />
        {text}
      </p>
      <Button onClick={onStop}>{stop}</Button>
    </div>
  )
}
