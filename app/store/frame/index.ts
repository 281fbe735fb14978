export * from './actions';
export * from './lists';
export * from './paging';
export * from './requests';
export * from './search-text';
export * from './sign-out';
export * from './slices';
