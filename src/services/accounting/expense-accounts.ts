/**
 * Picks the ledger account of an expense from words in its category's name. Both exported
 * functions hand their own rule list to accountFor, where the first rule with a matching keyword
 * wins, so the order of the rules is part of the result. Keywords must be lower case, as the name
 * is lowered before the search.
 */
type Rule = [code: string, ...keywords: string[]]

const SHARED: Rule[] = [
  ['6001', 'rent', 'lease', 'facilities'],
  ['6002', 'utilities', 'electricity', 'water', 'internet', 'phone'],
  ['6003', 'salary', 'wage', 'staff', 'payroll', 'benefit', 'health', 'retirement'],
  ['6004', 'marketing', 'advertising', 'promotion', 'campaign'],
  ['6005', 'office', 'supplies', 'materials', 'stationery'],
]

const EXPENSE_RULES: Rule[] = [
  ...SHARED,
  ['6011', 'travel', 'transportation', 'accommodation'],
  ['6012', 'maintenance', 'repair'],
  ['6006', 'professional', 'accounting', 'legal', 'consulting'],
  ['6007', 'insurance', 'premium', 'liability', 'coverage'],
  ['6008', 'depreciation', 'amortization'],
  ['6009', 'bank', 'fee', 'financial', 'processing', 'charges'],
  ['6015', 'storage', 'handling', 'logistics', 'warehouse'],
  ['6014', 'equipment', 'technology', 'machinery', 'tools'],
  ['6016', 'display', 'merchandising', 'signage', 'branding'],
]

/**
 * Storage words lead to 6006 here but to 6015 above, and "Travel" matches nothing here, so it ends
 * at 6010 instead of 6011.
 */
const ADJUSTMENT_RULES: Rule[] = [
  ...SHARED,
  [
    '6006',
    'professional',
    'accounting',
    'legal',
    'consulting',
    'storage',
    'handling',
    'logistics',
    'fulfillment',
    'warehouse',
  ],
  ['6007', 'insurance', 'premium', 'liability', 'coverage'],
  ['6008', 'depreciation', 'amortization'],
  ['6009', 'bank', 'fee', 'financial', 'processing', 'charges'],
]

export const MISCELLANEOUS_EXPENSE = '6010'

function accountFor(rules: Rule[], categoryName: string): string {
  const name = categoryName.toLowerCase()
  // Needs both words and comes before the rules: "Contract Labor Office" gives 6013, not the 6005
  // of "office".
  if (name.includes('contract') && /labou?r/.test(name)) return '6013'
  // Keywords match inside words too: "Office Rental" gives 6001, since "rent" stands before
  // "office".
  const hit = rules.find(([, ...keywords]) => keywords.some((keyword) => name.includes(keyword)))
  return hit?.[0] ?? MISCELLANEOUS_EXPENSE
}

/** The account of an expense, found by words in its category's name. */
export const expenseAccount = (categoryName: string) => accountFor(EXPENSE_RULES, categoryName)

/** The same for a later change of its amount, by a shorter list. */
export const adjustmentAccount = (categoryName: string) => accountFor(ADJUSTMENT_RULES, categoryName)
