export * from './document-deeds';
export * from './document-view';
export * from './view-description';
export * from './viewed-document';
