export * from './app-services';
export * from './app-stage';
export * from './desktop-bridge';
export * from './host-channel';
export * from './menu-bar/menu-bar-component';
export * from './site-address';
export { programVersion } from './program-version';
