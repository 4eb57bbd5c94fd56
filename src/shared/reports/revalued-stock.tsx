import { useCurrency } from '@/foundation/money/use-currency'

/** What is on Inventory Adjustments: merchants who corrected a mistyped cost price would take it for money earned. */
export function revaluedStockNote(loss: number | undefined, formatPrice: (amount: number) => string) {
  if (!loss) return undefined
  const [raised, income, debit, credit] =
    loss < 0
      ? ['raised', 'income', 'Inventory Adjustments', 'Owners Capital']
      : ['lowered', 'loss', 'Owners Capital', 'Inventory Adjustments']
  return `This includes ${formatPrice(Math.abs(loss))} by which new counts and cost prices ${raised} the value of your stock (Inventory Adjustments). Where a cost price had only been mistyped, that is no ${income}: add a journal entry that debits ${debit} and credits ${credit} with it.`
}

export function RevaluedStock({ loss }: { loss: number | undefined }) {
  const note = revaluedStockNote(loss, useCurrency().formatPrice)
  return note && <p className="text-pretty text-ink-soft text-xs">{note}</p>
}
