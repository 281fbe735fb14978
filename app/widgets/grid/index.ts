export * from './auto-complete-component';
export * from './grid-setup';
export * from './simple-tooltip-component';
