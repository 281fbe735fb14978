export { ItemList, type TileSelection } from './item-list';
export { PosTooltipModal } from './pos-tooltip-modal';
export { PromotionDetailModal } from './promotion-detail-modal';
export { saleItem, type ProductFigures } from './sale-item';
export type { ItemUnitKey, PromotionMap, UnitStockSummary } from './tiles';
