export * from './field-rules';
export * from './form-field';
export * from './text-field';
