export * from './contact-selector';
