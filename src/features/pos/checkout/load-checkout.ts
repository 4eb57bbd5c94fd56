/** For its route, and for the till, which loads it ahead. */
export const loadCheckout = () => import('./pos-checkout-page')
