import { useStoreQuery } from '@/foundation/store/use-store-query'
import { titleCaseWords } from '@/foundation/text/words'
import { getRoles } from '@/foundation/users/role-service'

/** A role of the open store as people wrote it. */
export function useRoleLabel(role: string): string {
  const { data: roles } = useStoreQuery(['staff', 'role-labels'], getRoles)
  return roles?.find(({ name }) => name === role)?.label || titleCaseWords(role)
}
