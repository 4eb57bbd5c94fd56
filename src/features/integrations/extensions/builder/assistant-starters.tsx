import { Sparkles } from 'lucide-react'
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { useAssistantEnabled } from '@/services/assistant/use-assistant-enabled'
import { Button } from '@/ui/button'

const ASSISTANT_BUILD_PROMPT =
  'I want to connect something to my store that is not built in. Ask me what I am trying to do, then write the integration for me.'

const AI_BUILDER_STARTERS = {
  'What could I automate?':
    'Look at how my store is set up: what is connected, where orders come from and what I do by hand. Suggest a few integrations or automations that would really save me time, and explain why each fits before you write anything.',
  'Notify me somewhere':
    'I want to hear about store events somewhere other than e-mail. Ask me which service and which events, then build it.',
  'Send orders elsewhere':
    'I want my orders sent to another system. Ask me which one and what it needs, then write the integration, including what happens when that system is down.',
  'Use my own provider':
    'I want to use my own provider for something the platform does natively: shipping rates, payments, tax or e-mail. Ask me which, then build the adapter.',
}

/** Hands the conversation to the assistant's panel. */
export function AssistantStarters() {
  const name = useAssistantDisplayName()
  const panel = useAssistantPanel()
  const canAsk = useAssistantEnabled()
  return (
    <div className="flex flex-col gap-3 border-line border-t pt-4">
      <div className="flex flex-wrap items-center gap-3 text-ink-soft text-sm">
        <Button icon={<Sparkles />} disabled={!canAsk} onClick={() => panel.open(ASSISTANT_BUILD_PROMPT)}>
          Build with {name}
        </Button>
        Rather talk it through? {name} can ask what it needs and refine as you go.
      </div>
      <div className="flex flex-wrap gap-2">
        {Object.entries(AI_BUILDER_STARTERS).map(([label, prompt]) => (
          <Button key={label} size="sm" disabled={!canAsk} onClick={() => panel.open(prompt)}>
            {label}
          </Button>
        ))}
      </div>
    </div>
  )
}
