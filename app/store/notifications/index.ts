export * from './notification-actions';
export * from './notification-effects';
export * from './notification-slice';
