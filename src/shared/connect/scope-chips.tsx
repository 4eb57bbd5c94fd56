import { Badge } from '@/ui/badge'

/** Scope values in code type; those beyond `limit` are counted. */
export function ScopeChips({ scopes, limit = scopes.length }: { scopes: string[]; limit?: number }) {
  return (
    <span className="inline-flex flex-wrap items-center gap-1.5">
      {scopes.slice(0, limit).map((scope) => (
        <Badge key={scope} className="font-mono">
          {scope}
        </Badge>
      ))}
      {scopes.length > limit && <span className="text-ink-faint text-xs">+{scopes.length - limit}</span>}
    </span>
  )
}
