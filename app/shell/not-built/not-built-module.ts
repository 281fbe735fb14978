/*
 * Shows one placeholder page, in the program's language, for whatever address the module is loaded
 * under. On entry the page also brings the shell into line with the address: the current view, the
 * marked sidebar entry and the sidebar itself.
 */
import { ChangeDetectionStrategy, Component, NgModule, inject } from '@angular/core';
import { Router, RouterModule } from '@angular/router';
import { addIcons } from 'ionicons';
import { constructOutline } from 'ionicons/icons';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';
import { entryOfAddress } from '../sidebar';
import { IonContent, IonIcon } from '@ionic/angular';

addIcons({ constructOutline });

const TEXTS = {
  'th-TH': ['หน้านี้ยังไม่เปิดให้ใช้งาน', 'ส่วนนี้ของโปรแกรมกำลังจัดทำ และจะมาพร้อมการอัพเดทครั้งถัดไป'],
  'en-US': ['This page is not available yet', 'This part of the program is being built and comes with a later update.'],
};

/** Stands where an area of the business will be. */
@Component({
  selector: 'sv-not-built-page',
  template: `
    <ion-content>
      <div class="sv-empty">
        <ion-icon name="construct-outline" />
        <h2>{{ texts[0] }}</h2>
        <p>{{ texts[1] }}</p>
      </div>
    </ion-content>
  `,
  imports: [IonContent, IonIcon],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NotBuiltPage {
  readonly texts = TEXTS[inject(I18nService).defaultLang];
  private readonly router = inject(Router);
  private readonly app = inject(AppServices);
  private readonly sidebar = inject(SidebarService);

  /**
   * Ionic can keep a page alive and show it again without constructing it, so this work hangs on
   * entering the view, not on the constructor.
   */
  ionViewWillEnter(): void {
    const { url } = this.router;
    const entry = entryOfAddress(url);
    // `/purchase/list?x=1` splits into an empty string, `purchase`, `list` and `x=1`; index 1 is
    // the first segment.
    this.app.view = url.split(/[/?]/)[1];
    if (entry) this.sidebar.setMenuIndex(entry.slug, entry.index);
    this.sidebar.hideSidebar(false);
  }
}

@NgModule({
  imports: [RouterModule.forChild([{ path: '**', component: NotBuiltPage }])],
})
export class NotBuiltModule {}
