/*
 * Pairs the parameter's value with a setter, like `useState`; a null or empty id removes it, and
 * changes replace the current history entry.
 */
import { useSearchParams } from 'react-router'

/** The id in `?customer=`, which notifications link to. */
export function useLinkedCustomer() {
  const [parameters, setParameters] = useSearchParams()
  const setId = (id: string | null) =>
    setParameters(
      (now) => {
        if (id) now.set('customer', id)
        else now.delete('customer')
        return now
      },
      { replace: true },
    )
  return [parameters.get('customer'), setId] as const
}
