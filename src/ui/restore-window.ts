/** For how many days a deleted record can be brought back. */
export const RESTORE_WINDOW_DAYS = 90
