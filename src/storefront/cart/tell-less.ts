import { toastError } from '@/ui/toast'

/** Says that the bag holds less of something than the shopper has put in. */
export function tellLess(productName: string, left: number): void {
  if (left > 0) toastError(`Only ${left} of ${productName} left`, 'We changed the quantity in your bag.')
  else toastError(`${productName} was taken out of your bag`, 'It is no longer for sale.')
}
