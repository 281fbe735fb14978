export * from './button-component';
export * from './numpad-component';
export * from './numpad-modal';
export * from './numpad-popover';
export { type KeypadKey, keypadKey } from './typed-number';
