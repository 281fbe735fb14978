/*
 * Shows short notices through ngx-toastr. The four named methods differ only in the kind they hand
 * to `do`, which settles heading and durations, picks the toastr method and resolves with the
 * shown toast.
 */
import { Injectable, inject } from '@angular/core';
import { ToastrService, type ActiveToast } from 'ngx-toastr';

export type ToastKind = 'info' | 'warning' | 'danger' | 'success';
export type ShownToast = ActiveToast<unknown>;

/**
 * Milliseconds, used where the caller gives no usable time.
 */
const DURATION = 5000;

/** Short notices at the top of the window that go away by themselves. */
@Injectable({ providedIn: 'root' })
export class ToastService {
  private readonly toastr = inject(ToastrService);

  info(message: string, title: unknown = false, okButton = false, closeButton = false, ms?: number) {
    return this.do('info', message, title, okButton, closeButton, ms);
  }

  warning(message: string, title: unknown = false, okButton = false, closeButton = false, ms?: number) {
    return this.do('warning', message, title, okButton, closeButton, ms);
  }

  danger(message: string, title: unknown = false, okButton = false, closeButton = false, ms?: number) {
    return this.do('danger', message, title, okButton, closeButton, ms);
  }

  success(message: string, title: unknown = false, okButton = false, closeButton = false, ms?: number) {
    return this.do('success', message, title, okButton, closeButton, ms);
  }

  /** `title`: none when false or absent, "Completed" for any other empty value. */
  do(
    kind: ToastKind,
    message: string,
    title: unknown = false,
    _okButton = false,
    _closeButton = false,
    ms?: number,
  ): Promise<ShownToast | undefined> {
    const heading = title === false || title === undefined ? undefined : String(title || 'Completed');
    // The two times treat 0 differently: `ms` of 2000 sets both to 2000, 0 gives a `timeOut` of
    // 5000 with an `extendedTimeOut` of 0, and -1 or no value gives 5000 for both.
    const options = {
      timeOut: ms && ms > 0 ? ms : DURATION,
      extendedTimeOut: ms !== undefined && ms >= 0 ? ms : DURATION,
      positionClass: 'toast-top-center',
    };
    // The library calls its red notice "error", so "danger" has to be mapped. A kind outside this
    // table shows nothing and resolves undefined.
    const show = { info: 'info', warning: 'warning', danger: 'error', success: 'success' } as const;
    if (!(kind in show)) return Promise.resolve(undefined);
    return Promise.resolve(this.toastr[show[kind]](message, heading, options));
  }

  /** Takes away the toast with that id, or all of them. */
  dismiss(id?: number): void {
    this.toastr.clear(id);
  }
}
