import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import type { ExtensionDraft } from '@/services/integrations/extension-catalogue'
import { Badge } from '@/ui/badge'

interface BuildChipsProps extends Pick<ExtensionDraft, 'tier' | 'execution'> {
  kind?: string
  trigger?: string | null
  provider?: string | null
}

export function BuildChips({ kind, tier, execution, trigger, provider }: BuildChipsProps) {
  const platform = usePlatformDisplayName()
  return (
    <div className="flex flex-wrap gap-1.5">
      {kind && <Badge>{kind}</Badge>}
      <Badge>{tier === 'declarative' ? 'Recipe' : 'Custom code'}</Badge>
      <Badge>{execution === 'remote' ? 'Your endpoint' : `On ${platform}`}</Badge>
      {trigger && <Badge>{trigger}</Badge>}
      {provider && <Badge tone="brand">Provider: {provider}</Badge>}
    </div>
  )
}
