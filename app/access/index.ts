export { AccountExit } from './account-exit';
export { verifyPin } from './pin/pin-hash';
