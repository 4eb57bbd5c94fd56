import type { ComponentProps, KeyboardEvent, SyntheticEvent } from 'react'
import { cn } from '@/ui/cn'

interface Submittable {
  form: { submit: (event?: SyntheticEvent) => Promise<void> }
}

/** The `<form>` of a `useZodForm` on a page; it stacks its children. */
export function Form({ form, className, ...rest }: Submittable & Omit<ComponentProps<'form'>, 'onSubmit'>) {
  return <form {...rest} noValidate onSubmit={form.submit} className={cn('flex flex-col gap-4', className)} />
}

/** A form inside another one, where HTML allows no `<form>`. Its button calls `form.submit`; Enter does too. */
export function InnerForm({
  form,
  className,
  ...rest
}: Submittable & Omit<ComponentProps<'fieldset'>, 'form'>) {
  const submitOnEnter = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && event.target instanceof HTMLInputElement) void form.submit(event)
  }
  return (
    <fieldset {...rest} onKeyDown={submitOnEnter} className={cn('flex min-w-0 flex-col gap-4', className)} />
  )
}
