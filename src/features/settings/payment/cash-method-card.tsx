import { ProviderCard } from '@/shared/providers/provider-card'
import { headOf, type MethodSwitches } from './provider-fields'

export const CashMethodCard = (switches: MethodSwitches) => <ProviderCard {...switches} {...headOf('cash')} />
