export * from './shared.modules';
