import { useEffect, useState } from 'react'

/** Follows a value once it has stopped changing, for searches on the backend. */
export function useDebouncedValue<T>(value: T, milliseconds = 250): T {
  const [rested, setRested] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => setRested(value), milliseconds)
    return () => clearTimeout(timer)
  }, [value, milliseconds])
  return rested
}
