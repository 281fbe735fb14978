export * from './dates';
export * from './day-bound';
export * from './utilities';
