import { Button, type ButtonProps } from '@/ui/button'

/** A small button of a row; where a table is narrow its icon stands alone. */
export function RowAction({ label, ...rest }: { label: string } & ButtonProps) {
  return (
    <Button size="sm" variant="ghost" title={label} {...rest}>
      <span className="md:max-2xl:sr-only">{label}</span>
    </Button>
  )
}
