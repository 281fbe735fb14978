/*
 * Groups the covering overlay and the page that loads things ahead, and exports both to importing
 * modules.
 */
import { NgModule } from '@angular/core';
import { SharedCommonModule } from '../../widgets/shared';
import { Preloader } from './preloader';
import { PreloaderPage } from './preloader-page';

@NgModule({
  imports: [SharedCommonModule],
  declarations: [Preloader, PreloaderPage],
  exports: [Preloader, PreloaderPage],
})
export class PreloaderModule {}
