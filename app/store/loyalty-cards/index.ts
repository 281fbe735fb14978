export * from './loyalty-cards.actions';
export * from './loyalty-cards.effects';
export * from './loyalty-cards.slice';
