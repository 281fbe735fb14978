export * from './family';
export * from './form';
export * from './list';
export * from './paper';
export * from './pdf';
export * from './picker';
export * from './view';
