export { ItemDetailPopover, type ItemDetailAnswer } from './item-detail-popover';
