export * from './scroll-viewport-component';
