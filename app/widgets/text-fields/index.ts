export * from './field-rules';
export * from './text-field';
