import { useEffect, useEffectEvent } from 'react'

/** Hands over a form's values when it goes, as the browser's Back says nothing before it leaves. */
export function useLeave<Values>({ getValues }: { getValues: () => Values }, keep: (values: Values) => void) {
  const leave = useEffectEvent(() => keep(getValues()))
  useEffect(() => () => leave(), [])
}
