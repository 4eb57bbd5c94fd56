import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { Suspense, useEffect } from 'react'
import { useSearchParams } from 'react-router'
import { loadable } from '@/foundation/runtime/load-page'
import { useCurrentStore } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { pendingProposalCountQuery } from '@/services/assistant/proposal-count'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { useAssistantEnabled } from '@/services/assistant/use-assistant-enabled'
import { AssistantAvatar } from '@/shared/avatars/assistant-avatar'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'

const AssistantPanel = loadable(() => import('./assistant-panel'))

/** `?assistant=1` opens the panel expanded; any other value is put into its input as a question. */
function useAssistantParameter(): void {
  const { open } = useAssistantPanel()
  const [parameters, setParameters] = useSearchParams()
  useEffect(() => {
    const asked = parameters.get('assistant')
    if (asked === null) return
    open(asked === '1' || asked === 'true' ? undefined : asked, { expanded: true })
    const others = new URLSearchParams(parameters)
    others.delete('assistant')
    setParameters(others, { replace: true })
  }, [parameters, setParameters, open])
}

function PendingBadge({ storeId }: { storeId: string }) {
  const { data: count } = useQuery(pendingProposalCountQuery(storeId))
  if (!count) return null
  return (
    <span
      title={`${formatCount(count, 'AI suggestion')} awaiting review`}
      className="absolute -top-1.5 -left-1.5 grid h-5 min-w-5 place-items-center rounded-full bg-danger px-1 font-semibold text-white text-xs ring-2 ring-surface"
    >
      {count > 9 ? '9+' : count}
    </span>
  )
}

/** The floating button of the back office, or in its place the open panel. */
export function AssistantLauncher() {
  const { isOpen, isLauncherHidden, open, dismissLauncher } = useAssistantPanel()
  const { storeId } = useCurrentStore()
  const text = `Ask ${useAssistantDisplayName()}`
  const isEnabled = useAssistantEnabled()
  useAssistantParameter()

  if (!isEnabled) return null
  if (isOpen) {
    return (
      // A chat belongs to one store: another store begins an empty one.
      <AppErrorBoundary key={storeId}>
        <Suspense>
          <AssistantPanel />
        </Suspense>
      </AppErrorBoundary>
    )
  }
  if (isLauncherHidden) return null
  return (
    <aside
      aria-label="Assistant"
      className="group fixed right-4 bottom-[calc(1rem+var(--safe-bottom))] z-20 print:hidden"
    >
      <button
        type="button"
        aria-label={text}
        onClick={() => open()}
        className="focus-ring flex h-11 items-center gap-2 rounded-full bg-brand-600 px-1.5 font-medium text-sm text-white shadow-pop hover:bg-brand-700 sm:pr-4"
      >
        <span className="grid size-8 place-items-center rounded-full bg-white/15">
          <AssistantAvatar className="size-6" />
        </span>
        <span className="max-sm:hidden">{text}</span>
      </button>
      <button
        type="button"
        aria-label="Hide assistant launcher"
        title="Hide — reopen from the top bar"
        onClick={dismissLauncher}
        className="focus-ring absolute -top-3.5 -right-2 grid size-6 place-items-center rounded-full bg-surface text-ink-soft opacity-0 pointer-coarse:opacity-100 shadow-pop focus-visible:opacity-100 group-hover:opacity-100"
      >
        <X aria-hidden="true" className="size-3" />
      </button>
      {storeId && <PendingBadge storeId={storeId} />}
    </aside>
  )
}
