export * from './document-list-base';
export * from './document-list-frame';
export * from './period-button';
