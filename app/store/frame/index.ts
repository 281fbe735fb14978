export * from './actions';
export * from './lists';
export * from './paging';
export * from './requests';
export { normalizedSearch } from '../../services/shared';
export * from './sign-out';
export * from './slices';
