export * from './input-number';
export * from './item-quantity';
export { applyMask } from './masks';
