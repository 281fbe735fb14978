export { ItemStocks } from './tab/item-stocks';
