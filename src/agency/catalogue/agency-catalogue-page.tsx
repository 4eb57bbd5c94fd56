/*
 * Lets an agency manage the categories, starter subcategories and product specifications that its
 * new stores begin with. One query supplies all three tabs, so refreshing it updates the counts,
 * the lists and the choices in the dialogs together. The header's buttons follow the open tab, and
 * the categories and subcategories tabs share one list state for search and page. Dialogs are
 * opened by state kept here, which the header and the rows both set. Loading the standard set asks
 * for confirmation first and then reports its result above the tabs.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, FolderTree, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button, type ButtonProps } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import type { DataListColumn } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { FailureNotice } from '../failure-notice'
import { ManagersOnly } from '../managers-only'
import { AgencySpecTemplatesTab } from '../specifications/agency-spec-templates-tab'
import { useAgency } from '../use-agency'
import { AgencyCategoryTemplateDialog } from './agency-category-template-dialog'
import { AgencySubcategoryTemplateDialog } from './agency-subcategory-template-dialog'
import {
  AGENCY_CATALOGUE_PAGE_SIZE,
  type AgencyCategoryTemplate,
  type AgencySubcategoryTemplate,
  agencyTaxonomyQuery,
  seedAgencyTaxonomyFromPlatform,
} from './catalogue-service'
import { CategoriesTab } from './categories-tab'
import { SearchedTemplates } from './searched-templates'

/**
 * The values are matched as plain strings by the tab panels, the header's conditions and the
 * initial tab, so renaming one means changing it in all those places.
 */
const TABS = [
  { value: 'categories', label: 'Categories' },
  { value: 'subcategories', label: 'Starter subcategories', shortLabel: 'Subcategories' },
  { value: 'specs', label: 'Product specifications', shortLabel: 'Specifications' },
]

/**
 * Name and category are hidden on mobile because the list also gets them as primary and secondary
 * text. The parent isn't passed there, so its column stays, with a dash for a subcategory that has
 * no parent.
 */
const SUBCATEGORY_COLUMNS: DataListColumn<AgencySubcategoryTemplate>[] = [
  {
    key: 'name',
    header: 'Subcategory',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: ({ name }) => name,
  },
  { key: 'category', header: 'Category', mobile: 'hidden', cell: ({ category_name }) => category_name },
  { key: 'parent', header: 'Nested under', cell: ({ parent_name }) => parent_name ?? '—' },
]

export default function AgencyCataloguePage() {
  const { agency } = useAgency()
  const query = useQuery(agencyTaxonomyQuery(agency.id))
  // Falls back to an empty list because it is used outside QueryState too, by the empty check and
  // both dialogs, where the data may not have arrived.
  const categories = query.data?.categories ?? []
  const [tab, setTab] = useState('categories')
  // One search text and one page number serve both searchable tabs, which is why switching tabs
  // has to touch the page.
  const list = useListState({ filters: { search: '' }, pageSize: AGENCY_CATALOGUE_PAGE_SIZE })
  // Null is a new one, and undefined a closed dialog.
  const [category, setCategory] = useState<AgencyCategoryTemplate | null>()
  const [subcategory, setSubcategory] = useState<AgencySubcategoryTemplate | null>()

  // The hook supplies the question and the element that shows it. The dialog has to stay in the
  // page's output, at its end, for confirm to have something to display.
  const { confirm, dialog } = useConfirmDialog()
  // Its data is the number of categories added, which the notice turns into words: 3 gives "Added
  // 3 categories.", while 0 is falsy and gives the sentence that all were there already. The toast
  // is off because FailureNotice shows the error above the tabs.
  const seed = useAppMutation({
    mutationFn: () => seedAgencyTaxonomyFromPlatform(agency.id),
    invalidates: [agencyTaxonomyQuery(agency.id).queryKey],
    errorToast: false,
  })
  // Waits for the answer before anything is sent, and declining leaves the catalogue and any
  // earlier result untouched.
  async function askToSeed() {
    const isConfirmed = await confirm({
      title: 'Load the standard categories',
      message:
        'This adds the platform’s own category list to your catalogue. Anything you have already added stays exactly as it is, and nothing is removed — categories with the same name are skipped.',
      confirmLabel: 'Load them',
    })
    if (isConfirmed) seed.mutate()
  }
  // A function because the button appears in two places with different weight: plain in the header
  // beside "Add category", and primary in the empty state. Both read the same mutation, so both
  // turn busy whichever one was clicked.
  const seedButton = (variant?: ButtonProps['variant']) => (
    <Button variant={variant} icon={<Download />} busy={seed.isPending} onClick={askToSeed}>
      {seed.isPending ? 'Loading…' : 'Load standard categories'}
    </Button>
  )

  // The header's actions wait for query.data, so nothing can be added before the catalogue has
  // loaded. They do show for an empty catalogue, where the tabs are replaced by the empty state.
  // The dialogs sit outside QueryState for the same reason: the first category can then be added
  // while no tab is on screen.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Catalogue"
        description="The categories, starter subcategories and product specifications every store you onboard begins with."
        actions={
          query.data && (
            <ManagersOnly>
              {tab === 'categories' && seedButton()}
              {tab === 'categories' && (
                <Button variant="primary" icon={<Plus />} onClick={() => setCategory(null)}>
                  Add category
                </Button>
              )}
              {tab === 'subcategories' && (
                <Button variant="primary" icon={<Plus />} onClick={() => setSubcategory(null)}>
                  Add subcategory
                </Button>
              )}
            </ManagersOnly>
          )
        }
      />
      <FailureNotice error={seed.error} fallback="Failed to load the standard categories" />
      {seed.isSuccess && (
        <Notice tone="success">
          {seed.data
            ? `Added ${formatCount(seed.data, 'category', 'categories')}.`
            : 'Your catalogue already had all of them.'}
        </Notice>
      )}
      <QueryState
        query={query}
        errorTitle="Failed to load your catalogue"
        isEmpty={categories.length === 0}
        empty={
          <EmptyState
            icon={<FolderTree />}
            title="Your catalogue is empty"
            description="Until you add categories here, stores you onboard are created with the standard set. Load that set to start from it, or add your own from scratch."
            action={<ManagersOnly>{seedButton('primary')}</ManagersOnly>}
          />
        }
      >
        {({ subcategories, spec_templates }) => (
          <>
            <StatGrid>
              <StatCard label="Categories" value={categories.length} />
              <StatCard label="Switched on" value={categories.filter((one) => one.is_enabled).length} />
              <StatCard label="Your own" value={categories.filter((one) => !one.is_platform).length} />
              <StatCard label="Starter subcategories" value={subcategories.length} />
            </StatGrid>
            <Tabs
              label="Catalogue"
              items={TABS}
              value={tab}
              onValueChange={(next) => {
                setTab(next)
                // The tabs hold lists of different lengths. Coming from page 3 of a long one, a
                // list with a single page would otherwise be opened past its end. The search text
                // isn't reset here.
                list.setPage(1)
              }}
            >
              <TabPanel value="categories" className="flex flex-col gap-3">
                <CategoriesTab categories={categories} list={list} onEdit={setCategory} />
              </TabPanel>
              <TabPanel value="subcategories">
                <SearchedTemplates
                  list={list}
                  label="subcategories"
                  note="Offered alongside the suggestions every store already gets, not instead of them."
                  items={subcategories}
                  textsOf={({ name, category_name }) => [name, category_name]}
                  columns={SUBCATEGORY_COLUMNS}
                  primary={({ name }) => name}
                  secondary={({ category_name }) => category_name}
                  actions={(row) => (
                    <ManagersOnly>
                      <IconButton label="Edit" icon={<Pencil />} onClick={() => setSubcategory(row)} />
                    </ManagersOnly>
                  )}
                />
              </TabPanel>
              <TabPanel value="specs">
                <AgencySpecTemplatesTab categories={categories} templates={spec_templates} />
              </TabPanel>
            </Tabs>
          </>
        )}
      </QueryState>
      {category !== undefined && (
        <AgencyCategoryTemplateDialog
          category={category}
          categories={categories}
          onClose={() => setCategory(undefined)}
        />
      )}
      {subcategory !== undefined && (
        <AgencySubcategoryTemplateDialog
          subcategory={subcategory}
          categories={categories}
          onClose={() => setSubcategory(undefined)}
        />
      )}
      {dialog}
    </div>
  )
}
