export * from './choice-field';
