/*
 * Closes the guest dialog with one of two results: submit makes AuthUIService leave the demo
 * account, while back changes nothing. Both log a failed close, since no caller waits for them.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { addIcons } from 'ionicons';
import { checkmarkOutline } from 'ionicons/icons';
import { Logger } from '../../core/logger';
import { ModalService } from '../../platform/dialogs';
import { SharedCommonModule } from '../../widgets/shared';

// Registers the icon by name at load time, before the template can ask for it.
addIcons({ checkmarkOutline });

/** Tells a user of the demo account what a registered one adds. */
@Component({
  selector: 'sv-guest-modal',
  templateUrl: './guest-modal.html',
  styleUrl: './guest-modal.css',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestModal {
  private readonly dialogs = inject(ModalService);

  submit(): void {
    this.dialogs.modalSubmit().catch((error: unknown) => Logger.warn('dialog not closed', error));
  }

  back(): void {
    this.dialogs.modalEscape().catch((error: unknown) => Logger.warn('dialog not closed', error));
  }
}
