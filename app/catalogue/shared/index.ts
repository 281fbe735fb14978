export * from './editor-dialog';
export * from './form-field';
export * from './open-sales';
export * from './routed-record';
export * from './validators';
