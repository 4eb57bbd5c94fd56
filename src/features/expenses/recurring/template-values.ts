/*
 * Converts a recurring template between its stored form and the texts and switches of the form. On
 * opening, templateValues derives the two switches from the stored data; on submit, templateSchema
 * validates the fields and its transform drops the switches again. Field checks and the date
 * comparison run before the transform, so they see the raw switch positions. The dates are
 * compared as text, which needs yyyy-mm-dd, and an end date equal to the start date passes.
 */
import * as z from 'zod'
import { RECURRING_FREQUENCY_OPTIONS } from '@/services/expenses/recurrence'
import type { RecurringExpenseTemplate } from '@/services/expenses/recurring-expense-service'
import { moneyAmount, optionalMoneyAmount, optionalText, requiredText } from '@/shared/forms/schemas'
import { moneyText } from '@/ui/money-text'
import { AMOUNT_LIMIT, INVALID_AMOUNT } from '../amount-limit'

/** Fields behind a switch that is off are not saved. */
export const templateSchema = z
  .object({
    name: requiredText('Please enter a name for the recurring expense'),
    amount: moneyAmount(INVALID_AMOUNT, z.number().positive(INVALID_AMOUNT).lt(AMOUNT_LIMIT, INVALID_AMOUNT)),
    description: z.string(),
    category_id: optionalText(),
    payment_method: z.string(),
    frequency: z.string().pipe(z.enum(RECURRING_FREQUENCY_OPTIONS.map(({ value }) => value))),
    start_date: requiredText('Start date is required'),
    hasEndDate: z.boolean(),
    end_date: optionalText(),
    hasApproval: z.boolean(),
    approval_required: z.boolean(),
    auto_approve_threshold: optionalMoneyAmount(INVALID_AMOUNT),
    notes: z.string(),
  })
  .refine(({ hasEndDate, start_date, end_date }) => !hasEndDate || !end_date || end_date >= start_date, {
    path: ['end_date'],
    message: 'End date must be on or after the start date',
  })
  .transform(({ hasEndDate, hasApproval, ...template }) => ({
    ...template,
    end_date: hasEndDate ? template.end_date : null,
    approval_required: hasApproval && template.approval_required,
    auto_approve_threshold: (hasApproval && template.auto_approve_threshold) || 0,
  }))

/**
 * A threshold of 0 is how "none" is saved, so it is turned into null before formatting. The
 * approval switch starts on if either setting is present: a threshold of 50 without required
 * approval gives on, 0 without it gives off. A new template starts as monthly, paid in cash, from
 * today.
 */
export const templateValues = (
  today: string,
  template?: RecurringExpenseTemplate,
): z.input<typeof templateSchema> => ({
  name: template?.name ?? '',
  amount: moneyText(template?.amount, 2),
  description: template?.description ?? '',
  category_id: template?.category_id ?? '',
  payment_method: template?.payment_method ?? 'Cash',
  frequency: template?.frequency ?? 'monthly',
  start_date: template?.start_date ?? today,
  hasEndDate: Boolean(template?.end_date),
  end_date: template?.end_date ?? '',
  hasApproval: Boolean(template?.approval_required || template?.auto_approve_threshold),
  approval_required: template?.approval_required ?? false,
  auto_approve_threshold: moneyText(template?.auto_approve_threshold || null, 2),
  notes: template?.notes ?? '',
})
