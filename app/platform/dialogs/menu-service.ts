import { Injectable, inject } from '@angular/core';
import { MenuController } from '@ionic/angular';

/** The side menus that slide in from the edge; only one of them is enabled at a time. */
@Injectable({ providedIn: 'root' })
export class MenuService {
  menuIds: string[] = [];
  private readonly menus = inject(MenuController);

  initial(ids: string | string[]): void {
    this.menuIds = [ids].flat();
  }

  enable(flag: boolean, id: string) {
    return this.menus.enable(flag, id);
  }

  async open(id: string): Promise<boolean> {
    await Promise.all(this.menuIds.map(other => this.menus.enable(other === id, other)));
    return this.menus.open(id);
  }

  close(id: string): void {
    void this.menus.close(id);
  }
}
