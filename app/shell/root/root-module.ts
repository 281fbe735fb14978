/*
 * Declares the root component, brings in the menu bar, shared widgets, preloader and sidebar next
 * to it, and exports it to importing modules.
 */
import { NgModule } from '@angular/core';
import { IonApp } from '@ionic/angular';
import { MenuBarComponent } from '../../platform/host';
import { SharedCommonModule } from '../../widgets/shared';
import { PreloaderModule } from '../preloader';
import { SidebarModule } from '../sidebar';
import { Root } from './root';

@NgModule({
  imports: [IonApp, MenuBarComponent, SharedCommonModule, PreloaderModule, SidebarModule],
  declarations: [Root],
  exports: [Root],
})
export class RootModule {}
