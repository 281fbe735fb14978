export * from './preloader-service';
