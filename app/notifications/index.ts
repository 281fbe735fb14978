export { Notification } from './notification';
export { NotificationModule } from './notification-module';
export { StockAlertGenerator } from './stock-alert-generator';
