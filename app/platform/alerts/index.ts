export * from './action-sheet.service';
export { openAlert } from './open-alert';
export * from './alert.service';
export * from './toast.service';
