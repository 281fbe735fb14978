export * from './base-model';
export * from './constants';
export * from './models';
