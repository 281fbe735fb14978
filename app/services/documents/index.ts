export * from './deed-fault';
export * from './document-deed';
export * from './document-kinds';
export * from './document-records';
export * from './document-search';
export * from './trade-document-services';
