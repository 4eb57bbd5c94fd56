import { cloneElement, isValidElement, type ReactNode } from 'react'
import type { ButtonProps } from '@/ui/button'

/** A page's button once more in its empty list, in words of its own: two buttons alike would confuse. */
export const firstStep = (button: ReactNode, label: string) =>
  isValidElement<ButtonProps>(button) ? cloneElement(button, undefined, label) : null
