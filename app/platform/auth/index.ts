export * from './auth-services';
export * from './cloud-user';
