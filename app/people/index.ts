export * from './loyalty/loyalty-card-dialogs';
