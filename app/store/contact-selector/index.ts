export * from './contact-selector-actions';
export * from './contact-selector-effects';
export * from './contact-selector-slice';
