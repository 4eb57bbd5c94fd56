import type { ComponentProps } from 'react'
import { Button } from '@/ui/button'

/** For a row's cancelling, withdrawing or voiding. */
export const TakeBackButton = (props: ComponentProps<'button'>) => (
  <Button size="sm" variant="ghost" className="text-danger-ink" {...props} />
)
