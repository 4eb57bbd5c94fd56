/*
 * Lays out the taxonomy page as two tabs, one for categories and one for subcategories, with the
 * selected tab held by `useTabParam`.
 */
import { FolderTree, Tags } from 'lucide-react'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CategoriesTab } from './categories-tab'
import { SubcategoriesTab } from './subcategories-tab'

/**
 * Each `value` must equal that of a `TabPanel` below, or its tab would have no panel to show; `as
 * const` keeps the values as literal types instead of plain strings.
 */
const TABS = [
  { value: 'categories', label: 'Categories', icon: <Tags aria-hidden="true" /> },
  {
    value: 'subcategories',
    label: 'Subcategories',
    shortLabel: 'Subcats',
    icon: <FolderTree aria-hidden="true" />,
  },
] as const

export default function CategoriesPage() {
  const [tab, setTab] = useTabParam(TABS)
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Categories & Subcategories"
        description="Activate or deactivate catalog categories, and manage your nested subcategories."
      />
      <Tabs label="Catalog" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="categories">
          <CategoriesTab />
        </TabPanel>
        <TabPanel value="subcategories">
          <SubcategoriesTab />
        </TabPanel>
      </Tabs>
    </div>
  )
}
