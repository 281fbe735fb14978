export { AccountExit } from './account-exit';
export { hashPin, isPlainPin, verifyPin } from './pin/pin-hash';
