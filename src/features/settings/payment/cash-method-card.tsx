/*
 * Draws the cash card from its switches alone: there is no form to edit, just advice on how to
 * book sales paid by other means.
 */
import { ProviderCard } from '@/shared/providers/provider-card'
import { headOf, type MethodSwitches } from './provider-fields'

export const CashMethodCard = (switches: MethodSwitches) => (
  <ProviderCard {...switches} {...headOf('cash')}>
    <p className="text-ink-soft text-sm">
      If customers also pay on your bank’s own card machine, or send money to your phone, take such sales as
      cash, and add a journal entry under Accounting that debits Bank and credits Cash with their amounts.
    </p>
  </ProviderCard>
)
