export * from './directives';
export * from './leave-page-guard';
export * from './pipes';
