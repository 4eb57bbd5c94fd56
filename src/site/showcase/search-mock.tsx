/*
 * Composes a search mock-up from a fixed query and the product tiles, whose images keep their alt
 * texts.
 */
import { ProductTiles } from './product-tiles'
import { SearchBox } from './search-box'

export function SearchMock() {
  return (
    <div className="show-mock">
      <SearchBox>something warm for autumn hikes</SearchBox>
      <div className="lp-caption mt-5 mb-3">You might also like</div>
      <ProductTiles />
    </div>
  )
}
