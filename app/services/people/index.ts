export * from './contact-services';
export * from './customer-services';
export * from './loyalty-card-services';
export * from './shop-services';
export type { Avatar } from './avatars';
export type { StoredAllergy } from './drug-allergies';
export type { ListOptions, SearchOptions } from './party-lists';
export type * from './records';
