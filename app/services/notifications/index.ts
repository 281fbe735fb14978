export * from './notification-services';
