export { PromotionPageModule } from './promotion-page-module';
