// It brings the data grid: import this folder from lazily loaded pages only.
export * from './import-sheet';
export * from './sheet-rules';
