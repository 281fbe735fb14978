export * from './input-number';
export * from './item-quantity';
export { applyMask } from './masks';
export { MAX_QUANTITY } from './quantity-rules';
