export { ItemStocks } from './tab/item-stocks';
export { stockTaskRoutes } from './task-routes';
