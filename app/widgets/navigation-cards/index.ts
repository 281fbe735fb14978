export * from './nav-card-component';
