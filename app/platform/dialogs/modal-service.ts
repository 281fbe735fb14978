import { Injectable, type Type, inject, reflectComponentType } from '@angular/core';
import { ModalController, type ModalOptions } from '@ionic/angular';
import { BehaviorSubject, type Subscription } from 'rxjs';
import { Logger } from '../../core/logger';
import { openAlert } from '../alerts';
import { AppServices } from '../host';
import { type KeyItem, KeypressService } from '../keyboard';
import { ModalEnterAnimation, getShadowRoot } from './animations';

export interface DialogOptions extends Omit<ModalOptions, 'component' | 'componentProps'> {
  component: Type<unknown>;
  componentProps?: Record<string, unknown>;
  /** False: Escape leaves the dialog open and only draws the eye back to it. */
  escapeDismiss?: boolean;
  /** What the dialog closes with on Escape, besides `submit` false. */
  escapeDismissData?: Record<string, unknown>;
  /** A second key that closes the dialog, named as in key events. */
  escapeKey?: string;
}

/** `submit` is missing when the dialog was refused. */
export type DialogResult<Data = Record<string, unknown>> = Partial<Data> & { submit?: boolean };

interface OpenDialog {
  name: string;
  viewBefore: string | undefined;
  options: DialogOptions;
  canDismiss: BehaviorSubject<boolean>;
  element?: HTMLIonModalElement;
  keys?: Subscription;
}

/**
 * Opens dialogs that own the keyboard: `view` holds a dialog's name while it is on top, and goes back to whoever
 * had it before. Each dialog keeps its own keys, so one below another answers to Escape again when it is on top.
 */
@Injectable({ providedIn: 'root' })
export class ModalService {
  private readonly modals = inject(ModalController);
  private readonly app = inject(AppServices);
  private readonly keypress = inject(KeypressService);
  private readonly dialogs: OpenDialog[] = [];

  /** The views that wait for the keyboard, the page's first. */
  get viewStacks(): (string | undefined)[] {
    return this.dialogs.map(dialog => dialog.viewBefore);
  }

  /** The name of the dialog on top. */
  get currentModalName(): string | undefined {
    return this.dialogs.at(-1)?.name;
  }

  /** Resolves with what the dialog was closed with, or with an empty record when it was refused. */
  async create<Data = Record<string, unknown>>(options: DialogOptions, name: string): Promise<DialogResult<Data>> {
    if (openAlert() || this.currentModalName === name) return {};
    const canDismiss = new BehaviorSubject(true);
    const dialog: OpenDialog = { name, viewBefore: this.app.view, options, canDismiss };
    this.dialogs.push(dialog);
    this.app.view = name;
    try {
      const element = (dialog.element = await this.modals.create({
        ...kitOptions(options),
        componentProps: withDismissal(options, canDismiss),
        cssClass: [options.cssClass ?? [], name].flat().flatMap(classes => classes.split(' ')),
        showBackdrop: true,
        backdropDismiss: false,
      }));
      const closed = element.onDidDismiss<DialogResult<Data>>();
      // Keys count from the first moment: Escape is quicker than the dialog's entrance.
      dialog.keys = this.keypress.watch(name).subscribe(key => this.onKey(dialog, key));
      await element.present();
      if (options.backdropDismiss !== true) this.addBackdropTappableEventListener(element);
      return (await closed).data ?? ({} as DialogResult<Data>);
    } finally {
      this.forget(dialog);
    }
  }

  modalSubmit(data?: Record<string, unknown>): Promise<boolean> {
    return this.modals.dismiss({ ...data, submit: true });
  }

  modalEscape(data?: Record<string, unknown>): Promise<boolean> {
    return this.modals.dismiss({ ...data, submit: false });
  }

  getTop() {
    return this.modals.getTop();
  }

  private forget(dialog: OpenDialog): void {
    dialog.keys?.unsubscribe();
    const index = this.dialogs.indexOf(dialog);
    const above = this.dialogs[index + 1];
    this.dialogs.splice(index, 1);
    // A dialog that closes under another one leaves the keyboard where it is.
    if (above) above.viewBefore = dialog.viewBefore;
    else this.app.view = dialog.viewBefore;
  }

  private onKey({ options, canDismiss, element }: OpenDialog, key: KeyItem): void {
    if (!key || !key.key || !canDismiss.value) return;
    if (key.key === 'Escape' && options.escapeDismiss === false) {
      if (element) this.animateModalWrapperForForceUserToFocusTheModal(element);
      return;
    }
    if (key.key !== 'Escape' && key.key !== options.escapeKey) return;
    key.preventDefault();
    key.stopPropagation();
    const data = key.key === 'Escape' ? options.escapeDismissData : {};
    element?.dismiss({ ...data, submit: false }).catch((error: unknown) => Logger.warn('dialog not closed', error));
  }

  private animateModalWrapperForForceUserToFocusTheModal(element: HTMLElement): void {
    ModalEnterAnimation(element)
      .play()
      .catch((error: unknown) => Logger.warn('dialog not animated', error));
  }

  private addBackdropTappableEventListener(element: HTMLElement): void {
    getShadowRoot(element)
      .querySelector('ion-backdrop')
      ?.addEventListener('mousedown', event => {
        event.stopPropagation();
        event.preventDefault();
      });
  }
}

function kitOptions({ escapeDismiss, escapeDismissData, escapeKey, ...options }: DialogOptions): ModalOptions {
  return options;
}

/** Only a component that declares the input gets it: the kit complains about any other. */
function withDismissal(options: DialogOptions, canDismissSubject: BehaviorSubject<boolean>): Record<string, unknown> {
  const declared = reflectComponentType(options.component)?.inputs.some(
    input => input.templateName === 'canDismissSubject',
  );
  return { ...(declared && { canDismissSubject }), ...options.componentProps };
}
