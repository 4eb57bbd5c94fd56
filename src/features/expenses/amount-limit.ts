/** The backend takes amounts below this. */
export const AMOUNT_LIMIT = 1e12
export const INVALID_AMOUNT = 'Please enter a valid amount'
