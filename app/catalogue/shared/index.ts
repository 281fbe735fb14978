export * from './editor-dialog';
export { FormField, brokenRule, showsFaults } from '../../widgets/text-fields';
export * from './open-sales';
export * from './routed-record';
export * from './validators';
