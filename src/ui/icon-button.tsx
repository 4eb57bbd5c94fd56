/*
 * Wraps the ordinary button into a square one that shows only an icon and takes its accessible
 * name from `label`.
 */
import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '@/ui/button'
import { cn } from '@/ui/cn'

export interface IconButtonProps extends Omit<ButtonProps, 'icon' | 'children' | 'aria-label'> {
  /** What the button does, for screen readers and as its tooltip. */
  label: string
  icon: ReactNode
}

/**
 * Without a size, the width is that of `md`.
 */
const SQUARE = { sm: 'w-8', md: 'w-9', lg: 'w-12' }

/**
 * The order of props matters: a `title` in `rest` replaces the tooltip, while `aria-label` comes
 * after `rest` and stays the label.
 */
export function IconButton({ label, icon, variant = 'ghost', size, className, ...rest }: IconButtonProps) {
  return (
    <Button
      title={label}
      {...rest}
      aria-label={label}
      icon={icon}
      variant={variant}
      size={size}
      className={cn('tap px-0', SQUARE[size ?? 'md'], className)}
    />
  )
}
