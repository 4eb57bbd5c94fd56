import type { ComponentProps, SyntheticEvent } from 'react'
import { cn } from '@/ui/cn'

export interface FormProps extends Omit<ComponentProps<'form'>, 'onSubmit'> {
  form: { submit: (event?: SyntheticEvent) => Promise<void> }
}

/** The `<form>` of a `useZodForm` on a page; it stacks its children. */
export function Form({ form, className, ...rest }: FormProps) {
  return <form {...rest} noValidate onSubmit={form.submit} className={cn('flex flex-col gap-4', className)} />
}
