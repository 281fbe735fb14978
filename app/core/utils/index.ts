export * from './dates';
export * from './day-bound';
export * from './time-stamp';
export * from './utilities';
