export { PreloaderPage } from './preloader-page';
export { Preloader } from './preloader';
