export * from './action-sheet-service';
export { openAlert } from './open-alert';
export * from './alert-services';
export * from './toast-service';
