export * from './contact-actions';
export * from './contact-effects';
export * from './contact-slice';
export * from './party-pages';
