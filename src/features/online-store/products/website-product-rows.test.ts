import { expect, test } from 'vitest'
import { planFeaturing } from './website-product-rows'

const row = (id: string, websiteEnabled = true, featured = false) => ({
  id,
  productId: id,
  websiteEnabled,
  featured,
})

test('featuring fills the remaining places with online rows, in the order of selection', () => {
  const selected = [row('offline', false), row('c'), row('featured', true, true), row('a'), row('b')]
  expect(planFeaturing(selected, 2)).toEqual({ rows: [row('c'), row('a')], skipped: 2 })
  expect(planFeaturing(selected, 4)).toMatchObject({ refusal: { title: 'Feature Limit Reached' } })
  expect(planFeaturing([row('offline', false)], 0)).toMatchObject({ refusal: { title: 'Action Skipped' } })
})
