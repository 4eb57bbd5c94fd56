import type { DocumentType } from 'avatax/lib/enums/DocumentType.js'
import type { TaxOverrideType } from 'avatax/lib/enums/TaxOverrideType.js'
import type { CreateTransactionModel } from 'avatax/lib/models/CreateTransactionModel.js'
import type { TransactionModel } from 'avatax/lib/models/TransactionModel.js'

/** A transaction as it travels: the SDK's model, with its dates and enums as text. */
export type TaxDocument = Omit<CreateTransactionModel, 'date' | 'type' | 'taxOverride'> & {
  date: string
  type: keyof typeof DocumentType
  taxOverride?: { type: keyof typeof TaxOverrideType; taxAmount?: number; taxDate?: string; reason: string }
}

/** Tells the caller to apply the store's own rate. */
export const MANUAL_TAX = { tax_source: 'manual' }

export const taxAnswerOf = ({ totalTax, summary = [] }: TransactionModel) => ({
  tax_source: 'avalara',
  tax_amount: totalTax,
  breakdown: summary.map(({ jurisName, taxName, rate, taxable, tax }) => ({
    jurisdiction: jurisName,
    name: taxName,
    rate,
    taxable,
    tax,
  })),
})
