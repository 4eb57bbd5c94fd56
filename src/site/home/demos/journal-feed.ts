/*
 * Simulates a live ledger by posting made-up sales and refunds to a short list and updating two
 * counters beside it. Each post advances the numbers, builds an entry from debit and credit lines,
 * slides it in and then writes the totals. Amounts are whole cents until they are formatted, while
 * the month's revenue is kept in dollars.
 */
import type { DemoClock } from '../../kit/use-demo'
import { element, findPart, pushRow, randomBelow, wholeDollars, writePart } from './demo-dom'

const money = (cents: number) => `$${(cents / 100).toFixed(2)}`

const line = (code: string, account: string, debit: string, credit: string) =>
  element(
    'div',
    'lp-je-row',
    element('span', 'c', code),
    element('span', 'truncate', account),
    element('span', 'm', debit),
    element('span', 'm', credit),
  )

function entry(title: string, qualifier: string, lines: HTMLElement[]): HTMLElement {
  const head = element(
    'div',
    'lp-je-head',
    element('span', '', title, element('em', '', qualifier)),
    element('span', 'lp-je-ok', 'Balanced'),
  )
  return element('div', 'lp-je', head, ...lines)
}

export function startJournalFeed(root: Element, clock: DemoClock): void {
  const journal = findPart(root, 'journal')
  if (!journal) return
  let saleNumber = 1041
  let entries = 212
  // More than the hero's sales of one day.
  let monthRevenue = 618_640

  const refund = (gross: number) =>
    entry(`Refund #${saleNumber - 900}`, 'store credit', [
      line('4004', 'Returns & refunds', money(gross), ''),
      line('1002', 'Bank account', '', money(gross)),
    ])
  const sale = (gross: number) => {
    // Only the tax is rounded and the net is what remains, so the credits add up to the debit:
    // 10000 cents gives 754 tax and 9246 revenue.
    const tax = Math.round(gross * 0.0754)
    monthRevenue += (gross - tax) / 100
    return entry(`Sale #${saleNumber}`, Math.random() < 0.5 ? 'online order' : 'in-store sale', [
      line('1002', 'Bank account', money(gross), ''),
      line('4001', 'Sales revenue', '', money(gross - tax)),
      line('2101', 'Sales tax payable', '', money(tax)),
    ])
  }
  const post = () => {
    saleNumber += 1
    entries += 1
    // In cents, so that the lines balance as they are shown.
    const gross = 2400 + randomBelow(19_000)
    // Building a sale raises the month's revenue as a side effect, so this must come before the
    // total is written.
    pushRow(journal, Math.random() < 0.18 ? refund(gross) : sale(gross), clock)
    writePart(root, 'entries', String(entries))
    writePart(root, 'month-revenue', wholeDollars(monthRevenue))
  }
  // Two entries fill the list at once, and with reduced motion they are the only ones.
  post()
  post()
  if (!clock.reduced) clock.every(3400, post)
}
