// A method is stored as its label. "Cash" is posted to the cash account, any other to the bank.

export const toOptions = (labels: readonly string[]) => labels.map((label) => ({ value: label, label }))

export const ONE_OFF_PAYMENT_METHODS = ['Bank Transfer', 'Cash', 'Credit Card', 'M-Pesa']

/** Those of a recurring template. */
export const EXPENSE_PAYMENT_METHOD_OPTIONS = toOptions([
  'Cash',
  'Bank Transfer',
  'Credit Card',
  'M-Pesa',
  'Check',
])
