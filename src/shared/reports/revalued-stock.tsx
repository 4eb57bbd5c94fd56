/*
 * Turns the amount by which counts, deletions and new cost prices changed the value of the stock
 * into advice on correcting the books. `revaluedStockNote` builds it as plain text from a
 * formatter it is given, so it also works where no hook can be called; `RevaluedStock` shows the
 * same text with the formatter from `useCurrency`.
 */
import { useCurrency } from '@/foundation/money/use-currency'

/** What is on Inventory Adjustments: merchants who corrected a mistyped count or cost price would take it for money earned or lost. */
export function revaluedStockNote(loss: number | undefined, formatPrice: (amount: number) => string) {
  // Zero and a figure that is not there yet both give no note.
  if (!loss) return undefined
  // A negative loss is a gain: -50 reads as 50 “raised”, debiting Inventory Adjustments, while 50
  // reads as “lowered” with the two accounts swapped. Both lists must keep the order of the names
  // on the left.
  const [raised, mistake, income, debit, credit, replaced] =
    loss < 0
      ? [
          'raised',
          'a cost price had only been mistyped or came with a later invoice or price list, or new goods were taken for some that had been missing',
          'income',
          'Inventory Adjustments',
          'Owners Capital',
          ' What other counts lowered, such as for opened packs, is already taken off.',
        ]
      : [
          'lowered',
          'a count had been entered too high, a product twice or a list by mistake, and was corrected an hour later or more, a cost price mistyped, goods counted in another unit, such as 100 g, goods taken by the owners for themselves or moved to another of their stores, goods taken off while they were kept for a customer or hired out, or because they went back to whoever owns them, a pack opened to sell what is in it singly, a set packed from single goods, a display piece taken off to be sold as a product of its own, or a size of an online order exchanged for another without a return',
          'loss',
          'Owners Capital',
          'Inventory Adjustments',
          ' Where new goods only replaced lost ones, that loss is missing: enter the reverse with their cost.',
        ]
  return `This includes ${formatPrice(Math.abs(loss))} by which counts, deleted products and new cost prices ${raised} the value of your stock (Inventory Adjustments). Where ${mistake}, that is no ${income}: add a journal entry that debits ${debit} and credits ${credit} with it.${replaced} What was sold at a mistyped cost price keeps it in Cost of Goods Sold: correct that against Owners Capital too.`
}

export function RevaluedStock({ loss }: { loss: number | undefined }) {
  const note = revaluedStockNote(loss, useCurrency().formatPrice)
  return note && <p className="text-pretty text-ink-soft text-xs">{note}</p>
}
