import { useCurrency } from '@/foundation/money/use-currency'

/** What is on Inventory Adjustments: merchants who corrected a mistyped cost price would take it for money earned. */
export function RevaluedStock({ loss }: { loss: number | undefined }) {
  const { formatPrice } = useCurrency()
  if (!loss) return null
  const [raised, income, debit, credit] =
    loss < 0
      ? ['raised', 'income', 'Inventory Adjustments', 'Owners Capital']
      : ['lowered', 'loss', 'Owners Capital', 'Inventory Adjustments']
  return (
    <p className="text-pretty text-ink-soft text-xs">
      {`This includes ${formatPrice(Math.abs(loss))} by which new counts and cost prices ${raised} the value of your stock (Inventory Adjustments). Where a cost price had only been mistyped, that is no ${income}: add a journal entry that debits ${debit} and credits ${credit} with it.`}
    </p>
  )
}
