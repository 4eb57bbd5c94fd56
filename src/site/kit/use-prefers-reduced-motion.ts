/*
 * Tells whether the visitor asks for reduced motion, as a media query.
 */
import { useMediaQuery } from '@/ui/use-media-query'

export const usePrefersReducedMotion = () => useMediaQuery('(prefers-reduced-motion: reduce)')
