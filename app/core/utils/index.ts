export * from './dates';
export * from './day-bound';
export * from './pace';
export * from './time-stamp';
export * from './utilities';
