export * from './keypress-service';
export * from './first-focus';
