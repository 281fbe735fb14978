export * from './loyalty-card-actions';
export * from './crm-effects';
export * from './loyalty-card-slice';
