import { createExpenseCategory } from '@/services/expenses/expense-category-service'
import {
  createExpense,
  deleteExpense,
  restoreExpense,
  updateExpense,
} from '@/services/expenses/expense-service'
import {
  createRecurringExpenseTemplate,
  processRecurringExpenses,
} from '@/services/expenses/recurring-expense-service'
import { getStoreDay } from '@/services/reports/report-periods'
import { amountBetween, type Business, type Month, movePayment, pickAny, withRetries } from './month.ts'

interface Expense {
  id: string
  amount: number
  method: string
  isPaid: boolean
  isDeleted: boolean
  /** What was paid by each method. */
  spent: Record<string, number>
}

export async function openExpenses(month: Month): Promise<Business> {
  const { random, storeId, tally } = month
  const expenses: Expense[] = []
  const categoryIds: string[] = []
  for (const name of ['Rent', 'Travel', 'Sundries'])
    categoryIds.push((await createExpenseCategory(storeId, { name, budget: 0 })).id)

  const wages = await createRecurringExpenseTemplate(storeId, {
    id: crypto.randomUUID(),
    name: 'Wages',
    amount: 85.25,
    frequency: 'weekly',
    start_date: getStoreDay(month.timeZone, { daysAgo: 1 }),
  })

  function count({ amount, isPaid, isDeleted }: Expense, direction: 1 | -1) {
    if (!isDeleted) tally[isPaid ? 'expensesPaid' : 'expensesUnpaid'] += direction * amount
  }

  /** More is paid by the present method. Less gives money back where it came from, the present method first. */
  function settle({ amount, method, isPaid, isDeleted, spent }: Expense) {
    let due = isPaid && !isDeleted ? amount : 0
    for (const paid of Object.values(spent)) due -= paid
    for (const one of [method, ...Object.keys(spent).filter((other) => other !== method)]) {
      const change = due > 0 ? due : Math.max(due, -(spent[one] ?? 0))
      spent[one] = (spent[one] ?? 0) + change
      movePayment(month, one, -change)
      due -= change
    }
  }

  const add = (isPaid: boolean) => async () => {
    const fields = {
      id: crypto.randomUUID(),
      amount: amountBetween(month, 5, 250),
      date: getStoreDay(month.timeZone),
      category_id: random.pick(categoryIds),
      payment_method: random.pick(['Cash', 'Bank Transfer']),
    }
    await withRetries(month, () => createExpense(storeId, { ...fields, status: isPaid ? 'paid' : 'pending' }))
    const { id, amount, payment_method: method } = fields
    const expense = { id, amount, method, isPaid, isDeleted: false, spent: {} }
    expenses.push(expense)
    count(expense, 1)
    settle(expense)
    return true
  }

  const change =
    (fits: (expense: Expense) => boolean, act: (id: string) => Promise<Partial<Expense>>) => async () => {
      const expense = pickAny(month, expenses.filter(fits))
      if (!expense) return false
      count(expense, -1)
      count(Object.assign(expense, await act(expense.id)), 1)
      settle(expense)
      return true
    }

  async function pay(id: string) {
    await withRetries(month, () => updateExpense(storeId, { id, status: 'paid' }))
    return { isPaid: true }
  }

  async function correct(id: string) {
    const changes = {
      id,
      amount: amountBetween(month, 5, 250),
      payment_method: random.pick(['Cash', 'Bank Transfer']),
    }
    await withRetries(month, () => updateExpense(storeId, changes))
    return { amount: changes.amount, method: changes.payment_method }
  }

  async function remove(id: string) {
    await withRetries(month, () => deleteExpense(storeId, id), /already have been removed/)
    return { isDeleted: true }
  }

  async function restore(id: string) {
    await withRetries(month, () => restoreExpense(storeId, id), /already be back/)
    return { isDeleted: false }
  }

  /** Each press takes another date that is due, so a retry is no repeat. */
  async function payWages() {
    const { created } = await processRecurringExpenses(storeId)
    tally.expensesPaid += created * wages.amount
    tally.cash -= created * wages.amount
    return true
  }

  return {
    steps: {
      'a recurring expense falls due': [3, payWages],
      'an expense is paid at once': [5, add(true)],
      'an expense is recorded': [4, add(false)],
      'an expense is paid later': [2, change(({ isPaid, isDeleted }) => !isPaid && !isDeleted, pay)],
      'an expense is corrected': [3, change(({ isDeleted }) => !isDeleted, correct)],
      'an expense is deleted': [2, change(({ isPaid, isDeleted }) => isPaid && !isDeleted, remove)],
      'an expense is restored': [1, change(({ isDeleted }) => isDeleted, restore)],
    },
  }
}
