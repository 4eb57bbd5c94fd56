import { QueryState, type QueryStateProps } from '@/shared/lists/query-state'
import { TabPanel, Tabs, type TabsProps } from '@/ui/tabs'

type StatusTabsProps<Tab extends string, Data> = Omit<TabsProps<Tab>, 'children'> & QueryStateProps<Data>

/** A row of tabs over one list, which the open tab narrows. */
export function StatusTabs<Tab extends string, Data>({
  label,
  items,
  value,
  onValueChange,
  ...list
}: StatusTabsProps<Tab, Data>) {
  return (
    <Tabs label={label} items={items} value={value} onValueChange={onValueChange}>
      <TabPanel value={value}>
        <QueryState {...list} />
      </TabPanel>
    </Tabs>
  )
}
