import { Injectable, inject } from '@angular/core';
import type { LeavePageAlert, LeavePageHost } from '../../core/ui';
import { AlertServices } from '../alerts';
import { AppServices } from '../host';

/** How the guard of unsaved pages asks: through the window's alerts, with the buttons as the only ways out. */
@Injectable({ providedIn: 'root' })
export class LeavePageQuestion implements LeavePageHost {
  private readonly app = inject(AppServices);
  private readonly alerts = inject(AlertServices);

  get forceDeactivate(): boolean {
    return this.app.forceDeactivate;
  }

  present(alert: LeavePageAlert): Promise<boolean> {
    return this.alerts.present({ ...alert, backdropDismiss: false });
  }
}
