export * from './stock-effects';
