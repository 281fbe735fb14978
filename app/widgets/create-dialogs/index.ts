export * from './contact-create-modal';
export * from './customer-create-modal';
