export { promotedUnitKey, promotionsFollowing } from './promoted-units';
export { PromotionServices, type PromotionForm, type PromotionWindow } from './promotion-services';
export { statusOn } from './promotion-status';
