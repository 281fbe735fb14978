export * from './item-selector-actions';
export * from './item-selector-slice';
