export * from './route-preloading-strategy';
