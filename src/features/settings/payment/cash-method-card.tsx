import { Banknote } from 'lucide-react'
import { ProviderCard } from '@/shared/providers/provider-card'
import type { MethodSwitches } from './provider-fields'

export function CashMethodCard(switches: MethodSwitches) {
  return (
    <ProviderCard
      {...switches}
      title="Cash"
      description="Accept cash at the counter (in-store) and, if you choose, as cash-on-delivery online. No setup required."
      icon={Banknote}
    />
  )
}
