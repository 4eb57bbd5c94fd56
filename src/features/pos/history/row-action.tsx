import { Button, type ButtonProps } from '@/ui/button'

/** A small row button; in a narrow table only its icon shows. */
export function RowAction({ label, ...rest }: { label: string } & ButtonProps) {
  return (
    <Button size="sm" variant="ghost" title={label} {...rest}>
      <span className="md:max-2xl:sr-only">{label}</span>
    </Button>
  )
}
