export * from './drug-allergy-actions';
export * from './drug-allergy-effects';
export * from './drug-allergy-slice';
