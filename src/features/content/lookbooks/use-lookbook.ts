/*
 * Keeps the index of the current picture and derives url, hotspots, alt text and counter from it
 * on each render.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { linkedProductsQuery } from '../catalogue-service'
import type { CmsLookbook } from './lookbooks-service'

/** Pages through a lookbook's pictures and loads the products of all their hotspots. */
export function useLookbook({ store_id, title, images }: CmsLookbook) {
  const [index, setIndex] = useState(0)
  // A product tagged in several pictures is requested once.
  const ids = new Set(images.flatMap(({ hotspots = [] }) => hotspots.map((hotspot) => hotspot.product_id)))
  const products = useQuery(linkedProductsQuery(store_id, [...ids]))
  return {
    index,
    pictures: images.map(({ url }, position) => ({ url, position })),
    url: images[index]?.url,
    hotspots: images[index]?.hotspots ?? [],
    alt: `${title} - Image ${index + 1}`,
    counter: `${index + 1} / ${images.length}`,
    // Wraps around at both ends: with 3 pictures, 3 gives 0 and -1 gives 2. It needs at least one
    // picture.
    show: (wanted: number) => setIndex((wanted + images.length) % images.length),
    isLoading: products.isLoading,
    productOf: (id: string) => products.data?.find((product) => product.id === id),
  }
}

export type LookbookView = ReturnType<typeof useLookbook>
