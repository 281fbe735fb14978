export * from './i18n-service';
export { interpolate } from './interpolate';
export * from './translation-tables';
