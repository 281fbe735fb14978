export { PromotionServices, type PromotionForm, type PromotionWindow } from './promotion-services';
export { statusOn, type PromotionStatus } from './promotion-status';
