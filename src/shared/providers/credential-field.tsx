import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { isMaskedSecret } from '@/services/settings/payment-settings'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

export interface CredentialFieldProps {
  label: string
  value: string
  onChange: (value: string) => void
  placeholder?: string
  type?: 'text' | 'secret'
  hint?: string
}

/** An external service's key. A stored one is shown masked, since the backend never returns it. */
export function CredentialField({
  label,
  value,
  onChange,
  placeholder,
  type = 'text',
  hint,
}: CredentialFieldProps) {
  const [isShown, setIsShown] = useState(false)
  const isSecret = type === 'secret' && !isMaskedSecret(value)
  return (
    <Field label={label} hint={hint}>
      <Input
        value={value}
        // The first key pressed in a mask replaces it: what is typed beside its dots would not be stored.
        onValueChange={(text) => onChange(isMaskedSecret(value) ? text.replaceAll('•', '') : text)}
        placeholder={placeholder}
        type={isSecret && !isShown ? 'password' : 'text'}
        // Password managers offer the account's own password wherever they may.
        autoComplete={isSecret ? 'new-password' : 'off'}
        spellCheck={false}
        trailing={
          isSecret && (
            <button
              type="button"
              tabIndex={-1}
              aria-label={isShown ? 'Hide value' : 'Show value'}
              onClick={() => setIsShown(!isShown)}
              className="-mr-1 grid size-7 shrink-0 place-items-center rounded-md hover:text-ink [&_svg]:size-4"
            >
              {isShown ? <EyeOff aria-hidden="true" /> : <Eye aria-hidden="true" />}
            </button>
          )
        }
      />
    </Field>
  )
}
