/*
 * Hosts the content tabs and opens the form for whichever record is being created or edited. The
 * active tab decides which create button and summary cards are shown. Lists don't open forms
 * themselves: they call back with a record or its id, the page stores that in one state value, and
 * the matching modal is rendered from it. The post list state also lives here, because the
 * analytics tab reads the same filters.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useListState } from '@/shared/lists/use-list-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import type { CmsCategory } from './categories/categories-service'
import { ContentCategoryFormModal } from './categories/content-category-form-modal'
import { ContentCategoryList } from './categories/content-category-list'
import { CmsSettingsPanel } from './cms-settings-panel'
import { ContentDashboard } from './content-dashboard'
import { LookbookFormModal } from './lookbooks/lookbook-form-modal'
import { LookbookList } from './lookbooks/lookbook-list'
import type { CmsLookbook } from './lookbooks/lookbooks-service'
import { NewsletterSubscribersTab } from './newsletter-subscribers-tab'
import { PostEditorModal } from './posts/post-editor-modal'
import { PostsList } from './posts/posts-list'
import { ContentSummary, SubscriberSummary } from './summary-cards'

/**
 * The const assertion keeps each value as a literal type instead of widening it to string.
 */
const TABS = [
  { value: 'posts', label: 'Posts' },
  { value: 'categories', label: 'Categories' },
  { value: 'lookbooks', label: 'Lookbooks' },
  { value: 'subscribers', label: 'Subscribers' },
  { value: 'analytics', label: 'Analytics' },
  { value: 'settings', label: 'Settings' },
] as const

/** The open form and its record; null for a new one. */
type Editing = { postId: string | null } | { category: CmsCategory | null } | { lookbook: CmsLookbook | null }

/**
 * Keyed by tab value. Subscribers, analytics and settings have no entry, so looking them up gives
 * undefined and no create button is built for them. A null id or record inside the entry opens an
 * empty form.
 */
const CREATE: Record<string, { label: string; editing: Editing }> = {
  posts: { label: 'New Post', editing: { postId: null } },
  categories: { label: 'New Category', editing: { category: null } },
  lookbooks: { label: 'New Lookbook', editing: { lookbook: null } },
}

export default function ContentManagementPage() {
  const [tab, setTab] = useTabParam(TABS)
  // Held above the tab panels, so the filters outlast a change of tab and reach the analytics
  // figures.
  const posts = useListState({ filters: { search: '', status: '', category_id: '' }, pageSize: 10 })
  // One value for all three forms means that at most one can be open. The modals are chosen by
  // which key is present, not by its value: { category: null } must still open the category form,
  // and a truthiness test on the record would miss new ones. The object is then spread into the
  // modal, so its key doubles as the prop name.
  const [editing, setEditing] = useState<Editing | null>(null)
  const close = () => setEditing(null)
  // Without this permission the create button is absent and the lists receive no edit callback,
  // which leaves the tabs readable.
  const mayChange = usePermissions().mayDo('change_content')
  // May be undefined although the Record type does not say so, hence the check before the button
  // is built.
  const create = CREATE[tab]
  const createButton = create && mayChange && (
    <Button variant="primary" icon={<Plus />} onClick={() => setEditing(create.editing)}>
      {create.label}
    </Button>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Content Management"
        description="The built-in storefront shows no posts or lookbooks, and has no newsletter signup."
        actions={createButton}
      />
      {tab === 'subscribers' && <SubscriberSummary />}
      {['posts', 'categories', 'lookbooks'].includes(tab) && <ContentSummary />}
      <Tabs
        label="Content"
        items={TABS}
        value={tab}
        asksFirst
        onValueChange={(next) => {
          // The page returns to 1 on each tab change while the filters stay, so coming back to the
          // posts starts at the top of the same filtered list.
          setTab(next)
          posts.setPage(1)
        }}
      >
        <TabPanel value="posts">
          <PostsList
            list={posts}
            createButton={createButton}
            onEdit={mayChange ? (postId) => setEditing({ postId }) : undefined}
          />
        </TabPanel>
        <TabPanel value="categories">
          <ContentCategoryList
            createButton={createButton}
            onEdit={mayChange ? (category) => setEditing({ category }) : undefined}
          />
        </TabPanel>
        <TabPanel value="lookbooks">
          <LookbookList
            createButton={createButton}
            onEdit={mayChange ? (lookbook) => setEditing({ lookbook }) : undefined}
          />
        </TabPanel>
        <TabPanel value="subscribers">
          <NewsletterSubscribersTab />
        </TabPanel>
        <TabPanel value="analytics">
          <ContentDashboard filters={posts.filters} />
        </TabPanel>
        <TabPanel value="settings">
          <CmsSettingsPanel />
        </TabPanel>
      </Tabs>
      {editing && 'postId' in editing && <PostEditorModal {...editing} onClose={close} />}
      {editing && 'category' in editing && <ContentCategoryFormModal {...editing} onClose={close} />}
      {editing && 'lookbook' in editing && <LookbookFormModal {...editing} onClose={close} />}
    </div>
  )
}
