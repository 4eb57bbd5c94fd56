import { flushSync } from 'react-dom'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'

export interface FormAlertProps {
  /** How many fields have to be mended. */
  count: number
  /** Opens what hides them. */
  onShow: () => void
}

/** Puts the cursor into the first field of the open dialog that has to be mended; there may be none in sight. */
export function focusFirstError(): void {
  document.querySelector<HTMLElement>('[role=dialog] [aria-invalid=true]')?.focus()
}

/** Says beside the save button that it did nothing, and leads to the reason. */
export function FormAlert({ count, onShow }: FormAlertProps) {
  if (count === 0) return null
  return (
    <div
      role="alert"
      className="mr-auto flex items-center gap-2 text-danger-ink text-sm max-sm:w-full max-sm:justify-between"
    >
      {`${formatCount(count, 'field needs', 'fields need')} your attention.`}
      <Button
        size="sm"
        onClick={() => {
          flushSync(onShow)
          focusFirstError()
        }}
      >
        Show
      </Button>
    </div>
  )
}
