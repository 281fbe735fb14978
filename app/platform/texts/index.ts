export * from './i18n-service';
export * from './translation-tables';
