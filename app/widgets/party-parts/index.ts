export * from './customer-tag';
export * from './dialog-frame';
export * from './parties';
export * from './party-avatar';
export * from './party-avatars';
