export { POSPageModule } from './pos-page-module';
