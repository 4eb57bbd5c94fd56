import { flushSync } from 'react-dom'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'

export interface FormAlertProps {
  /** How many fields are invalid. */
  count: number
  /** Opens what hides them. */
  onShow: () => void
}

/** Focuses the first invalid field of the open dialog; there may be none visible. */
export function focusFirstError(): void {
  document.querySelector<HTMLElement>('[role=dialog] [aria-invalid=true]')?.focus()
}

/** Shows beside the save button that validation failed, and links to the error. */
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
