export * from './editor-dialog';
export { FormField, showsFaults } from '../../widgets/text-fields';
export * from './open-sales';
export * from './routed-record';
export * from './validators';
