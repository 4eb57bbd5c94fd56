import { flushSync } from 'react-dom'
import type { FieldErrors } from 'react-hook-form'
import { formatCount } from '@/foundation/text/plural'
import { focusInvalidControl } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'

/** How many fields are invalid, those of field arrays included. */
export function countErrors(errors: FieldErrors): number {
  return Object.values(errors).reduce((count: number, error) => {
    if (!error) return count
    return count + (typeof error.message === 'string' ? 1 : countErrors(error as FieldErrors))
  }, 0)
}

export interface FormAlertProps {
  count: number
  /** Opens what hides them. */
  onShow: () => void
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
        onClick={({ currentTarget }) => {
          flushSync(onShow)
          if (currentTarget.form) focusInvalidControl(currentTarget.form)
        }}
      >
        Show
      </Button>
    </div>
  )
}
