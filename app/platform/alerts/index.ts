export * from './action-sheet.service';
export * from './alert.service';
export * from './toast.service';
