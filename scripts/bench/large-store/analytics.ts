import { insertInBulk } from '../../insert-in-bulk.ts'

export const after = ['online-orders']

/** All online orders, rolled up. */
export default insertInBulk(['select app.roll_up_orders($1, 0, 1000)'])
