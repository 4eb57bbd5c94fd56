import * as z from 'zod'
import { moneyAmount, optionalText, requiredText } from '@/shared/forms/schemas'
import { AMOUNT_LIMIT, INVALID_AMOUNT } from './amount-limit'

const fields = z.object({
  date: requiredText('Date is required'),
  category_id: requiredText('Category is required'),
  description: z.string().min(1, 'Description is required'),
  amount: requiredText('Amount is required').pipe(
    moneyAmount(
      INVALID_AMOUNT,
      z.number().positive('Amount must be greater than 0').lt(AMOUNT_LIMIT, INVALID_AMOUNT),
    ),
  ),
  payment_method: z.string(),
  status: z.string().pipe(z.enum(['pending', 'approved', 'paid'])),
  receipt: optionalText(),
  notes: optionalText(),
})

/**
 * The books and the bank would miss a payment that is dated ahead, such as one of last December with this year's number.
 * A bill that keeps its date may be paid before: it counts on the day of payment.
 */
export const expenseSchema = (today: string, storedDate?: string) =>
  fields.refine(({ status, date }) => status !== 'paid' || date <= today || date === storedDate, {
    path: ['date'],
    message: 'What is paid cannot be dated after today',
  })
