import { useEffect, useEffectEvent } from 'react'
import { useSearchParams } from 'react-router'
import type { ListState } from '@/shared/lists/use-list-state'

/**
 * Other pages link to a part of a list: `?status=overdue`. The filters are taken out of the URL, or a reload would undo what
 * was changed. `choices` holds the values that a filter has; one that takes any text has none.
 */
export function useLinkedFilters<Filters extends object>(
  list: Pick<ListState<Filters>, 'initialFilters' | 'setFilters'>,
  choices: { [Name in keyof Filters & string]?: readonly { value: string }[] | 'any' },
): void {
  const [parameters, setParameters] = useSearchParams()
  const linkedFilters = Object.entries(choices).flatMap(([name, values]) => {
    const value = parameters.get(name)
    const isKnown = values === 'any' || (Array.isArray(values) && values.some((one) => one.value === value))
    return value !== null && isKnown ? [[name, value] as const] : []
  })
  const apply = useEffectEvent(() => {
    list.setFilters({ ...list.initialFilters, ...Object.fromEntries(linkedFilters) })
    setParameters(
      (now) => {
        for (const name of Object.keys(choices)) now.delete(name)
        return now
      },
      { replace: true },
    )
  })
  const isLinked = linkedFilters.length > 0
  useEffect(() => {
    if (isLinked) apply()
  }, [isLinked])
}
