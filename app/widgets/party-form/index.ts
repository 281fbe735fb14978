export * from './party-fields';
export * from './party-form';
