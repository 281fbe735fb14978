export * from './shared-modules';
