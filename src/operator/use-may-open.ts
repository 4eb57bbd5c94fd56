import { pathOf } from '@/shared/navigation/nav-path'
import { navItemAt } from './frame/arrange-navigation'
import { useOperatorCapabilities } from './use-operator-capabilities'

/** Whether a link leads somewhere: the guard sends operators without the page's capability straight back. */
export function useMayOpen() {
  const { hasCapability } = useOperatorCapabilities()
  return (to: string | undefined) => to !== undefined && hasCapability(navItemAt(pathOf(to))?.capability)
}
