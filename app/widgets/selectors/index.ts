export * from './checkbox-grid';
export * from './multiple-category-selector';
export * from './multiple-item-type-selector';
