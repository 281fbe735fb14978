export * from './preloader.service';
