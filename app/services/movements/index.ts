export * from './inventory-movement-service';
export * from './kinds';
export * from './movement-mapper';
