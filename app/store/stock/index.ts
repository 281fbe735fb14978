export * from './stock.effects';
