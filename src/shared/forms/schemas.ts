import * as z from 'zod'
import { isEmailAddress } from '@/foundation/text/email'
import { parseMoney } from '@/ui/money-text'

// Schemas for what the fields hold. Of several failed checks, a field shows the first.

/** Trimmed and not empty; also for selects and dates. Chain more: `.max(100, '…')`. */
export const requiredText = (message: string) => z.string().trim().min(1, message)

/** Trimmed, and null when empty. Pass a schema for further checks: `optionalText(z.string().max(500, '…'))`. */
export const optionalText = (text: z.ZodString = z.string()) =>
  z
    .string()
    .trim()
    .transform((typed) => typed || null)
    .pipe(text.nullable())

export const emailAddress = (invalid: string, required = invalid) =>
  requiredText(required).refine(isEmailAddress, invalid)

/** For a `NumberField`. Pass a schema for limits: `requiredNumber('…', z.number().positive('…'))`. */
export const requiredNumber = (message: string, number: z.ZodNumber = z.number()) =>
  z.number().nullable().pipe(z.number(message)).pipe(number)

/** Parses a `MoneyField`'s text. Pass a schema for limits; without one, a negative amount gets `message` too. */
export const moneyAmount = (message: string, amount: z.ZodNumber = z.number().min(0, message), digits = 2) =>
  z
    .string()
    .transform((text) => parseMoney(text, digits))
    .pipe(z.number(message))
    .pipe(amount)

/** Like `moneyAmount`, and null when empty. */
export const optionalMoneyAmount = (...options: Parameters<typeof moneyAmount>) =>
  optionalText().pipe(moneyAmount(...options).nullable())

/** Messages by field path, such as 'lines.0.price'; a field that passes has none. */
export type FieldMessages = Record<string, string | false | undefined>

/** For `superRefine`, where a check compares fields. It runs only if all of them have parsed. */
export function addIssues(context: z.RefinementCtx, messages: FieldMessages): void {
  for (const [path, message] of Object.entries(messages)) {
    if (message) context.addIssue({ code: 'custom', path: path.split('.'), message })
  }
}
