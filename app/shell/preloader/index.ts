export { PreloaderPage } from './preloader-page';
export { PreloaderModule } from './preloader-module';
