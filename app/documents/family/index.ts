export * from './document-description';
export * from './document-routes';
export * from './row-content';
