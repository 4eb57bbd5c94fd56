/*
 * Acts out a shop's expenses at random and keeps the totals expected from them. A step invents or
 * picks an expense, sends the change to the expense service and carries it into the month's tally
 * in three ways: paid and unpaid sums, money by payment method, and amounts by account and day.
 * Each expense remembers what it has already put into the money and the books, so a later change
 * enters only the difference. Recurring wages go straight to the tally and never join the list
 * that the other steps pick from.
 */
import { newId } from '@/foundation/runtime/new-id'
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
import {
  amountBetween,
  type Business,
  dateOf,
  isRestorable,
  type Month,
  movePayment,
  pickAny,
  pickDay,
  withRetries,
} from './month.ts'

/**
 * One expense as it is expected to stand, changed in place by the steps. Its days are day numbers
 * within the month, which dateOf turns into dates.
 */
interface Expense {
  id: string
  amount: number
  method: string
  isPaid: boolean
  /**
   * Fixed at creation, while isPaid can turn true later; book needs the difference when a date is
   * corrected.
   */
  wasPaidAtOnce: boolean
  isDeleted: boolean
  deletedOn?: number
  account: string
  date: number
  /** The day on which it counts in the books, unless they are closed there. */
  booked?: number
  /** What the books have of it, by account. */
  counted: Record<string, number>
  /** By the method that it is recorded with, whatever that was before. */
  spent: Record<string, number>
}

export async function openExpenses(month: Month): Promise<Business> {
  const { random, storeId, tally } = month
  const expenses: Expense[] = []
  const categories: { id: string; account: string }[] = []
  // Just the name goes to the service. The account beside it is where book expects the expenses of
  // that category.
  for (const [name, account] of [
    ['Rent', '6001'],
    ['Travel', '6011'],
    ['Apprentices', '6010'],
  ] as const)
    categories.push({
      id: (await createExpenseCategory(storeId, { id: newId(), name, budget: 0 })).id,
      account,
    })

  const wages = await createRecurringExpenseTemplate(storeId, {
    id: crypto.randomUUID(),
    name: 'Wages',
    amount: 85.25,
    frequency: 'weekly',
    start_date: getStoreDay(month.timeZone, { daysAgo: 1 }),
  })

  // A deleted expense counts in neither sum. Taking one out with -1, changing it and putting it
  // back with 1 therefore covers paying, correcting, deleting and restoring alike.
  function count({ amount, isPaid, isDeleted }: Expense, direction: 1 | -1) {
    if (!isDeleted) tally[isPaid ? 'expensesPaid' : 'expensesUnpaid'] += direction * amount
  }

  function settle({ amount, method, isPaid, isDeleted, spent }: Expense) {
    // Methods used before start at zero, so a change of method gives the old one its money back.
    // 40 in Cash corrected to 60 by Bank Transfer moves +40 and -60.
    const due = { ...Object.fromEntries(Object.keys(spent).map((one) => [one, 0])), [method]: 0 }
    if (isPaid && !isDeleted) due[method] = amount
    for (const [one, total] of Object.entries(due)) {
      movePayment(month, one, (spent[one] ?? 0) - total)
      spent[one] = total
    }
  }

  /** What belongs to a closed period counts today. */
  const openDay = (day: number) => (month.closings.some((closing) => closing.day >= day) ? month.day : day)

  /** Brings what the books have of an expense to what is due, on the day on which it counts. */
  function book(expense: Expense, previous = expense) {
    const { account, amount, isPaid, wasPaidAtOnce, isDeleted, date, counted } = expense
    const due = isPaid && !isDeleted ? amount : 0
    // Enters the difference to what the account already has: with 40 counted and 60 due, it
    // records 20.
    const count = (on: string, sum: number, day: number) => {
      // Recurring expenses go to the account for all others, too.
      if (on !== '6010') tally.bookedExpenses.push({ account: on, day, amount: sum - (counted[on] ?? 0) })
      counted[on] = sum
    }
    if (expense.booked === undefined) {
      if (!isPaid) return
      // For a new expense `previous` is the expense itself, so one paid at once counts on its own
      // date. One paid later counts on the day of payment.
      expense.booked = previous.isPaid ? openDay(date) : month.day
    } else if (
      date !== previous.date &&
      openDay(expense.booked) !== openDay(date) &&
      // One that was entered for a closed period counts on its own date once that is an open one.
      (expense.booked === previous.date || (wasPaidAtOnce && openDay(date) === date))
    ) {
      // Empties the old day while `booked` still points to it, so that the loop below enters the
      // full amount on the new day. Otherwise the old amount would stay where it was.
      for (const on of Object.keys(counted)) count(on, 0, openDay(expense.booked))
      expense.booked = openDay(date)
    }
    // Covers accounts that the expense has left, which fall to zero: 40 moved from 6001 to 6011
    // records -40 and 40.
    for (const on of Object.keys({ ...counted, [account]: 0 }))
      count(on, on === account ? due : 0, openDay(expense.booked))
  }

  const add = (isPaid: boolean) => async () => {
    const category = random.pick(categories)
    const date = pickDay(month)
    // Built once, outside the retried call, so that each try sends the same id.
    const fields = {
      id: crypto.randomUUID(),
      amount: amountBetween(month, 5, 250),
      date: dateOf(month, date),
      category_id: category.id,
      payment_method: random.pick(['Cash', 'Bank Transfer']),
    }
    await withRetries(month, () => createExpense(storeId, { ...fields, status: isPaid ? 'paid' : 'pending' }))
    const { id, amount, payment_method: method } = fields
    const { account } = category
    const state = { isPaid, wasPaidAtOnce: isPaid, isDeleted: false }
    const expense = { id, amount, method, ...state, account, date, counted: {}, spent: {} }
    expenses.push(expense)
    count(expense, 1)
    settle(expense)
    book(expense)
    return true
  }

  const change =
    (fits: (expense: Expense) => boolean, act: (id: string, expense: Expense) => Promise<Partial<Expense>>) =>
    async () => {
      const expense = pickAny(month, expenses.filter(fits))
      if (!expense) return false
      // A shallow copy will do, as book reads just the date and isPaid from it; `counted` and
      // `spent` stay shared with the live expense.
      const previous = { ...expense }
      // Has to come before Object.assign, which overwrites the old amount and state in the same
      // object.
      count(expense, -1)
      count(Object.assign(expense, await act(expense.id, expense)), 1)
      settle(expense)
      book(expense, previous)
      return true
    }

  async function pay(id: string) {
    await withRetries(month, () => updateExpense(storeId, { id, status: 'paid' }))
    return { isPaid: true }
  }

  async function correct(id: string, previous: Expense) {
    const category = random.pick(categories)
    const date = random.chance(0.5) ? pickDay(month) : previous.date
    const changes = {
      id,
      date: dateOf(month, date),
      category_id: category.id,
      amount: amountBetween(month, 5, 250),
      payment_method: random.pick(['Cash', 'Bank Transfer']),
    }
    await withRetries(month, () => updateExpense(storeId, changes))
    return {
      amount: changes.amount,
      method: changes.payment_method,
      account: category.account,
      date,
    }
  }

  async function remove(id: string) {
    await withRetries(month, () => deleteExpense(storeId, id), /already have been removed/)
    return { isDeleted: true, deletedOn: month.day }
  }

  async function restore(id: string) {
    await withRetries(month, () => restoreExpense(storeId, id), /already be back/)
    return { isDeleted: false }
  }

  /** Each press takes another date that is due, so a retry is no repeat. */
  async function payWages() {
    const { created } = await processRecurringExpenses(storeId)
    // With 2 created, 170.50 is added to the paid sum and leaves the cash.
    tally.expensesPaid += created * wages.amount
    tally.cash -= created * wages.amount
    return true
  }

  const removeOne = change(({ isPaid, isDeleted }) => isPaid && !isDeleted, remove)
  const restoreOne = change(
    ({ isDeleted, deletedOn = 0 }) => isDeleted && isRestorable(month, deletedOn),
    restore,
  )

  // A step gives false when no expense fits. If there is none to restore, a paid one is deleted
  // first and the restore is tried again.
  return {
    steps: {
      'a recurring expense falls due': [3, payWages],
      'an expense is paid at once': [5, add(true)],
      'an expense is recorded': [4, add(false)],
      'an expense is paid later': [2, change(({ isPaid, isDeleted }) => !isPaid && !isDeleted, pay)],
      'an expense is corrected': [5, change(({ isDeleted }) => !isDeleted, correct)],
      'an expense is deleted': [2, removeOne],
      'an expense is restored': [
        1,
        async () => (await restoreOne()) || ((await removeOne()) && restoreOne()),
      ],
    },
  }
}
