import { useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { newId } from '@/foundation/runtime/new-id'

export const CHECKOUT_STEPS = ['fulfillment', 'shipping', 'payment', 'review'] as const
type CheckoutStep = (typeof CHECKOUT_STEPS)[number]

/**
 * The steps are entries of the browser's history, so that its Back leads to the step before and not out of the checkout.
 * An entry of an earlier visit is the first step: stock, prices and opening hours may have changed.
 */
export function useCheckoutStep() {
  const navigate = useNavigate()
  const [visit, setVisit] = useState(newId)
  const entry: { visit: string; step: CheckoutStep } | null = useLocation().state
  return {
    step: entry?.visit === visit ? entry.step : 'fulfillment',
    goTo: (step: CheckoutStep) => void navigate('/checkout', { state: { visit, step } }),
    goBack: () => void navigate(-1),
    /** After another choice in the first step, the browser's Forward must not skip those that depend on it. */
    closeLaterSteps: () => setVisit(newId()),
  }
}
