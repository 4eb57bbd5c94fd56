import { useQuery } from '@tanstack/react-query'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { titleCaseWords } from '@/foundation/text/words'
import { getRoleLabels, getRoles } from '@/foundation/users/role-service'

/** A role of the open store as people wrote it. */
export function useRoleLabel(role: string): string {
  const { data: roles } = useStoreQuery(['staff', 'role-labels'], getRoles)
  return roles?.find(({ name }) => name === role)?.label || titleCaseWords(role)
}

/** The same for each store of the signed-in person. */
export function useRoleLabels(): (storeId: string, role: string) => string {
  const { data = [] } = useQuery({ queryKey: ['role-labels'], queryFn: getRoleLabels, staleTime: 0 })
  const labels = new Map(data.map(({ store_id, name, label }) => [`${store_id ?? ''} ${name}`, label]))
  return (storeId, role) => labels.get(`${storeId} ${role}`) || labels.get(` ${role}`) || titleCaseWords(role)
}
