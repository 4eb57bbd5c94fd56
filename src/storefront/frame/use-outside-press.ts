import { useEffect, useEffectEvent, useRef } from 'react'

/** A ref for an element; a press anywhere outside it calls `onPress`. */
export function useOutsidePress<Box extends HTMLElement>(onPress: () => void) {
  const box = useRef<Box>(null)
  const handlePress = useEffectEvent(({ target }: PointerEvent) => {
    if (target instanceof Node && !box.current?.contains(target)) onPress()
  })
  useEffect(() => {
    const listener = (event: PointerEvent) => handlePress(event)
    document.addEventListener('pointerdown', listener)
    return () => document.removeEventListener('pointerdown', listener)
  }, [])
  return box
}
