/*
 * Holds the state behind the extensions screen: the active tab, the extension being edited or
 * tested, and the open activity panel. One query feeds both the automations list and the providers
 * tab. Cards and the AI builder do not open dialogs themselves; they set a target here, and the
 * matching dialog is rendered while its target is not null. Closing a dialog sets the target back
 * to null.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Puzzle } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import type { ExtensionDraft } from '@/services/integrations/extension-catalogue'
import { extensionsQuery, type ListedExtension } from '@/services/integrations/extensions-service'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Notice } from '@/ui/notice'
import { SubTabBar } from '../sub-tab-bar'
import { AiBuilderTab } from './builder/ai-builder-tab'
import { ExtensionEditorDialog } from './editor/extension-editor-dialog'
import { ExtensionCard } from './extension-card'
import { ProvidersTab } from './providers-tab'
import { ReferenceTab } from './reference-tab'
import { ExtensionTestRunDialog } from './runs/extension-test-run-dialog'

/**
 * `as const` keeps the ids as literal types, so the active tab can only be one of these four.
 */
const TABS = [
  { id: 'extensions', label: 'Automations' },
  { id: 'providers', label: 'Providers' },
  { id: 'ai-builder', label: 'AI Builder' },
  { id: 'reference', label: 'Reference' },
] as const

export function ExtensionsPage({ storeId }: { storeId: string }) {
  const [parameters] = useSearchParams()
  // The address is read for the first render only. `?tab=providers` opens that tab, and a missing
  // or unknown value opens the automations. Later tab changes are not written back to the address.
  const [activeTab, setActiveTab] = useState(
    TABS.find(({ id }) => id === parameters.get('tab'))?.id ?? 'extensions',
  )
  // Null means closed. An empty object opens the editor for a new automation, `extensionId` opens
  // a stored one, and `initialDraft` starts from a draft by the AI builder.
  const [editorTarget, setEditorTarget] = useState<{
    extensionId?: string
    initialDraft?: ExtensionDraft
  } | null>(null)
  // Keeps the extension as it was when the button was pressed; a later refetch does not change
  // what the dialog was given.
  const [testRunTarget, setTestRunTarget] = useState<ListedExtension | null>(null)
  // Sample inputs from the AI builder, kept until this page unmounts. They are keyed by name
  // because a draft has no id yet, so a sample is found again only if the extension is saved under
  // the draft's name.
  const [samplesByName, setSamplesByName] = useState(new Map<string, unknown>())
  // A single id, so opening one card's activity closes another's.
  const [activityOpenId, setActivityOpenId] = useState<string | null>(null)
  const list = useQuery(extensionsQuery(storeId))
  // Extensions that come from an agency are left out of this tab's list, while the providers tab
  // receives the full data. The fallback covers the time before the first load.
  const ownExtensions = list.data?.extensions.filter((extension) => !extension.agency_extension_id) ?? []
  const skeleton = <ListRowsSkeleton rows={4} />

  // Switches to the automations tab first, so that list is what remains when the editor closes.
  // The sample goes into a copy of the map, because React would ignore a change made to the same
  // object. A draft without a name has no key to store a sample under.
  function reviewDraft(draft: ExtensionDraft, sample: unknown) {
    setActiveTab('extensions')
    setEditorTarget({ initialDraft: draft })
    if (draft.name && sample) setSamplesByName(new Map(samplesByName).set(draft.name, sample))
  }
  // A function because the button appears twice: as primary in the header, and plain in the empty
  // state.
  const newButton = (variant?: 'primary') => (
    <Button variant={variant} icon={<Plus />} onClick={() => setEditorTarget({})}>
      New automation
    </Button>
  )

  // After a failed refetch the query still has its earlier data, so the error is shown as a notice
  // above the tab instead of replacing it. The empty state depends on `ownExtensions`, so a store
  // with only agency extensions sees it too. Both dialogs sit outside the tabs and stay open
  // across a tab change.
  return (
    <section className="flex flex-col gap-4">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <div>
          <h2 className="font-semibold text-ink text-lg">Extensions</h2>
          <p className="text-ink-soft text-sm">Automate your store and connect custom providers.</p>
        </div>
        {activeTab === 'extensions' && newButton('primary')}
      </header>
      <SubTabBar tabs={TABS} value={activeTab} onChange={setActiveTab} />
      {list.isRefetchError && <Notice tone="danger">{list.error.message}</Notice>}
      {activeTab === 'extensions' && (
        <QueryState
          query={list}
          loading={skeleton}
          isEmpty={ownExtensions.length === 0}
          empty={
            <EmptyState
              icon={<Puzzle />}
              title="No extensions yet"
              description="Create your first automation to get started."
              action={newButton()}
            />
          }
        >
          {() =>
            ownExtensions.map((extension) => (
              <ExtensionCard
                key={extension.id}
                extension={extension}
                isActivityOpen={activityOpenId === extension.id}
                onActivity={() => setActivityOpenId(activityOpenId === extension.id ? null : extension.id)}
                onEdit={() => setEditorTarget({ extensionId: extension.id })}
                onTestRun={() => setTestRunTarget(extension)}
              />
            ))
          }
        </QueryState>
      )}
      {activeTab === 'providers' && (
        <QueryState query={list} loading={skeleton}>
          {(data) => <ProvidersTab {...data} />}
        </QueryState>
      )}
      {activeTab === 'ai-builder' && <AiBuilderTab onUseDraft={reviewDraft} />}
      {activeTab === 'reference' && <ReferenceTab />}
      {editorTarget && (
        <ExtensionEditorDialog storeId={storeId} {...editorTarget} onClose={() => setEditorTarget(null)} />
      )}
      {testRunTarget && (
        <ExtensionTestRunDialog
          extension={testRunTarget}
          initialInput={samplesByName.get(testRunTarget.name)}
          onClose={() => setTestRunTarget(null)}
        />
      )}
    </section>
  )
}
