/*
 * Shows a row of buttons, one for each prompt, behind the assistant's display name. A click opens
 * the assistant's panel with the prompt's text, while the button shows only its label, which has
 * to be unique as it is also the key.
 */
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { useAssistantEnabled } from '@/services/assistant/use-assistant-enabled'
import type { CampaignAssistantPrompt } from '@/services/marketing/campaign-prompts'
import { Button } from '@/ui/button'

/** Questions that open the assistant's panel. Renders nothing where the assistant is switched off. */
export function AssistantPrompts({ prompts }: { prompts: CampaignAssistantPrompt[] }) {
  const panel = useAssistantPanel()
  const name = useAssistantDisplayName()
  // Comes after the other hooks, so that they run in the same order whether or not the assistant
  // is enabled.
  if (!useAssistantEnabled()) return null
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
