import { useSearchParams } from 'react-router'

/** The open tab, kept in the URL as `?tab=`. A missing or unknown value opens the first; other parameters are kept. */
export function useTabParam<Tab extends string>(
  tabs: readonly [{ value: Tab }, ...{ value: Tab }[]],
  parameter = 'tab',
): [Tab, (tab: Tab) => void] {
  const [parameters, setParameters] = useSearchParams()
  const open = tabs.find(({ value }) => value === parameters.get(parameter)) ?? tabs[0]
  const setTab = (tab: Tab) =>
    setParameters(
      (now) => {
        now.set(parameter, tab)
        return now
      },
      { replace: true },
    )
  return [open.value, setTab]
}
