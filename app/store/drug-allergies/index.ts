export * from './drug-allergies.actions';
export * from './drug-allergies.effects';
export * from './drug-allergies.slice';
