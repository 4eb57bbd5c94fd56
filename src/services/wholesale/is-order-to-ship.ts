/**
 * Tells whether an order's status still leaves goods to ship; any other status, an unknown one
 * included, gives false.
 */
export const isOrderToShip = ({ status }: { status: string }) =>
  ['issued', 'confirmed', 'partially_fulfilled'].includes(status)
