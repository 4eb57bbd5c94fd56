import { use } from 'react'
import { AssistantContext } from '@/services/assistant/assistant-panel'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import type { CampaignAssistantPrompt } from '@/services/marketing/campaign-prompts'
import { Button } from '@/ui/button'

/** Questions that open the assistant's panel. Renders nothing where there is no panel to open. */
export function AssistantPrompts({ prompts }: { prompts: CampaignAssistantPrompt[] }) {
  const panel = use(AssistantContext)
  const name = useAssistantDisplayName()
  if (!panel) return null
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className="text-ink-soft text-sm">{`Ask ${name}:`}</span>
      {prompts.map(({ label, text }) => (
        <Button key={label} size="sm" onClick={() => panel.open(text)}>
          {label}
        </Button>
      ))}
    </div>
  )
}
