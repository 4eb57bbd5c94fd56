/*
 * Renders the name and new-password inputs for forms that open an account or replace a password.
 * The values live in the form that the caller passes in, under the keys `name`, `password` and
 * `confirmation`. The only state kept here is whether both passwords are shown.
 */
import { type ReactNode, useState } from 'react'
import { PasswordField, TextField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'

/** Whose account it becomes, on the forms that open one. */
export function YourNameField({
  form,
  placeholder = 'Enter your full name',
}: {
  form: ZodForm<{ name: string }>
  placeholder?: string
}) {
  return (
    <TextField
      form={form}
      name="name"
      label="Your name"
      size="lg"
      autoComplete="name"
      placeholder={placeholder}
    />
  )
}

/**
 * `label` and `repeatPlaceholder` each reach one field, while `leading` and `required` are spread
 * onto both.
 */
interface NewPasswordFieldsProps {
  form: ZodForm<{ password: string; confirmation: string }>
  label?: string
  repeatPlaceholder: string
  /** The first field's switch shows both. */
  shownTogether?: boolean
  leading?: ReactNode
  required?: boolean
}

/** A new password, typed twice. The form compares the two. */
export function NewPasswordFields({
  form,
  label = 'Password',
  repeatPlaceholder,
  shownTogether = false,
  ...input
}: NewPasswordFieldsProps) {
  const [areShown, setAreShown] = useState(false)
  // Undefined differs from false here: PasswordInput falls back to its own switch only on
  // undefined, and false without a change handler makes it a follower.
  const isShown = shownTogether ? areShown : undefined
  return (
    <>
      <PasswordField
        form={form}
        name="password"
        label={label}
        inputName="new-password"
        autoComplete="new-password"
        placeholder="At least 8 characters"
        shown={isShown}
        onShownChange={shownTogether ? setAreShown : undefined}
        {...input}
      />
      <PasswordField
        form={form}
        name="confirmation"
        label="Confirm password"
        inputName="confirm-password"
        autoComplete="new-password"
        placeholder={repeatPlaceholder}
        shown={isShown}
        {...input}
      />
    </>
  )
}
