import { createContext, type ReactNode, use, useId } from 'react'
import { cn } from '@/ui/cn'

interface FieldState {
  id: string
  labelId: string
  describedBy: string | undefined
  invalid: boolean
  required: boolean
}

/** In a dialog, each field without which it can't be sent has a star. */
export const MarksRequired = createContext(false)

const FieldContext = createContext<FieldState | null>(null)

interface ControlProps {
  id?: string
  required?: boolean
  'aria-describedby'?: string
  'aria-invalid'?: boolean | 'true' | 'false' | 'grammar' | 'spelling'
}

/** Ties a control to the label, hint and message of the `Field` around it; its own props win. */
export function useFieldControl(own: ControlProps = {}) {
  const field = use(FieldContext)
  return {
    id: own.id ?? field?.id,
    'aria-describedby': [own['aria-describedby'], field?.describedBy].filter(Boolean).join(' ') || undefined,
    'aria-invalid': own['aria-invalid'] ?? (field?.invalid || undefined),
    'aria-required': own.required || field?.required || undefined,
  }
}

/** The id of the surrounding field's label, for groups, which a `for` cannot name. */
export function useFieldLabelId(): string | undefined {
  return use(FieldContext)?.labelId
}

export interface FieldProps {
  label: ReactNode
  children: ReactNode
  /** Help that is always shown. */
  hint?: ReactNode
  /** What is wrong with the value, and how to fix it. */
  error?: ReactNode
  required?: boolean
  /** Small content at the right of the label: a link, a counter. */
  aside?: ReactNode
  hideLabel?: boolean
  /** The control's element id, where it has to be a known one. */
  controlId?: string
  className?: string
}

/** For the eye: the control itself says `aria-required`. */
export const RequiredMark = () => (
  <span aria-hidden="true" className="text-danger">
    {' *'}
  </span>
)

/** One control with its label, hint and message. */
export function Field({
  label,
  children,
  hint,
  error,
  required = false,
  aside,
  hideLabel,
  controlId,
  className,
}: FieldProps) {
  const generatedId = useId()
  const id = controlId ?? generatedId
  const hintId = `${id}-hint`
  const errorId = `${id}-error`
  const describedBy = [error ? errorId : '', hint ? hintId : ''].filter(Boolean).join(' ') || undefined
  return (
    <div className={cn('flex min-w-0 flex-col gap-1.5', className)}>
      <div className={cn('flex items-baseline justify-between gap-3', hideLabel && 'sr-only')}>
        <span className="font-medium text-ink text-sm">
          <label id={`${id}-label`} htmlFor={id}>
            {label}
          </label>
          {required && <RequiredMark />}
        </span>
        {aside && <span className="text-ink-faint text-xs">{aside}</span>}
      </div>
      <FieldContext value={{ id, labelId: `${id}-label`, describedBy, invalid: Boolean(error), required }}>
        {children}
      </FieldContext>
      {error && (
        <p id={errorId} role="alert" className="text-danger-ink text-xs">
          {error}
        </p>
      )}
      {hint && (
        <p id={hintId} className="text-ink-faint text-xs">
          {hint}
        </p>
      )}
    </div>
  )
}
