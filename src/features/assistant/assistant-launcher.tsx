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
import { cn } from '@/ui/cn'

const AssistantPanel = loadable(() => import('./assistant-panel'))

/** `?assistant=1` opens the panel expanded; any other value is put into its input as a question. */
function useAssistantParameter(): void {
  const { open } = useAssistantPanel()
  const [parameters, setParameters] = useSearchParams()
  useEffect(() => {
    const question = parameters.get('assistant')
    if (question === null) return
    open(question === '1' || question === 'true' ? undefined : question, { expanded: true })
    const others = new URLSearchParams(parameters)
    others.delete('assistant')
    setParameters(others, { replace: true })
  }, [parameters, setParameters, open])
}

/** On the button that opens the assistant: the suggestions that wait for an answer. */
export function PendingBadge({ className }: { className?: string }) {
  const { storeId } = useCurrentStore()
  const { data: count } = useQuery({ ...pendingProposalCountQuery(storeId ?? ''), enabled: storeId !== null })
  if (!count) return null
  return (
    <span
      title={`${formatCount(count, 'AI suggestion')} awaiting review`}
      className={cn(
        'absolute -top-1.5 -left-1.5 grid h-5 min-w-5 place-items-center rounded-full bg-danger px-1 font-semibold text-white text-xs ring-2 ring-surface',
        className,
      )}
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
    // Folded into the page's margin, where it covers no row's buttons. A phone has no margin to spare: there the top bar
    // opens the assistant.
    <aside aria-label="Assistant" className="group fixed right-0 bottom-6 z-20 max-sm:hidden print:hidden">
      <button
        type="button"
        aria-label={text}
        onClick={() => open()}
        className="focus-ring flex h-11 items-center rounded-l-lg bg-brand-600 px-0.5 font-medium text-sm text-white shadow-pop hover:bg-brand-700 hover:pr-4 hover:pl-3 focus-visible:pr-4 focus-visible:pl-3"
      >
        <AssistantAvatar className="size-5" />
        <span className="ml-2 hidden group-focus-within:inline group-hover:inline">{text}</span>
      </button>
      <button
        type="button"
        aria-label="Hide assistant launcher"
        title="Hide — reopen from the top bar"
        onClick={dismissLauncher}
        className="focus-ring absolute -top-5 right-0.5 grid size-6 before:absolute before:inset-x-0 before:top-full before:h-1 place-items-center rounded-full bg-surface text-ink-soft opacity-0 pointer-coarse:opacity-100 shadow-pop focus-visible:opacity-100 group-hover:opacity-100"
      >
        <X aria-hidden="true" className="size-3" />
      </button>
      <PendingBadge className="-left-3" />
    </aside>
  )
}
