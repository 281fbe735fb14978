export * from './attachment-service';
export * from './holders';
