export * from './leave-page-question';
