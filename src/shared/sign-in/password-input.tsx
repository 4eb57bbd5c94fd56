import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '@/ui/icon-button'
import { Input, type InputProps } from '@/ui/input'

export interface PasswordInputProps extends Omit<InputProps, 'type' | 'trailing'> {
  /** Follows another password field, which has the button for both. */
  shown?: boolean
  onShownChange?: (shown: boolean) => void
}

/** A password that can be looked at while it is typed. */
export function PasswordInput({ shown, onShownChange, ...rest }: PasswordInputProps) {
  const [own, setOwn] = useState(false)
  const visible = shown ?? own
  const follows = shown !== undefined && !onShownChange
  return (
    <Input
      size="lg"
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      {...rest}
      type={visible ? 'text' : 'password'}
      trailing={
        follows ? undefined : (
          <IconButton
            label={visible ? 'Hide password' : 'Show password'}
            icon={visible ? <EyeOff /> : <Eye />}
            className="-mr-2"
            onClick={() => (onShownChange ?? setOwn)(!visible)}
          />
        )
      }
    />
  )
}
