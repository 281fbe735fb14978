export { BrowserShell } from './browser-shell';
export { findBrowser } from './find-browser';
export { PrintPress, type PrintedSheet, type PrintSheet } from './print-press';
export type * from './shell';
export { WindowlessShell } from './windowless-shell';
