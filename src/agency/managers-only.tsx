import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { useIsManager } from './use-agency'

/** Locks what the backend lets only an owner or admin do. To everybody else, the frame says so above the page. */
export function ManagersOnly({ className = 'contents', ...rest }: ComponentProps<'fieldset'>) {
  return <fieldset {...rest} disabled={!useIsManager()} className={cn('min-w-0', className)} />
}
