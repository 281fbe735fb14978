export { setupAutoUpdater } from './setup';
export { packageOf } from './program';
export { tellStarter } from './starter-line';
