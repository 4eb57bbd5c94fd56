import { useEffect, useRef } from 'react'

/** Keeps `--spot-x` and `--spot-y` of an element at the mouse, for the glow of `lp-card--dark`. */
export function useSpotlight<Target extends HTMLElement = HTMLDivElement>() {
  const ref = useRef<Target>(null)
  useEffect(() => {
    const element = ref.current
    if (!element || !matchMedia('(hover: hover) and (pointer: fine)').matches) return
    const follow = ({ clientX, clientY }: MouseEvent) => {
      const box = element.getBoundingClientRect()
      element.style.setProperty('--spot-x', `${((clientX - box.left) / box.width) * 100}%`)
      element.style.setProperty('--spot-y', `${((clientY - box.top) / box.height) * 100}%`)
    }
    element.addEventListener('mousemove', follow)
    return () => element.removeEventListener('mousemove', follow)
  }, [])
  return ref
}
