export * from './allowed';
export * from './form-keys';
export * from './page-bar';
export * from './record-facts';
export * from './route-parameter';
export * from './routed-record';
export * from './saving';
export * from './search-box';
