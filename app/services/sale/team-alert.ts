import { Injectable, inject } from '@angular/core';
import { DesktopBridge } from '../../platform/host';
import { report } from '../shared';

/** What may be said of a failure: never a whole request, which holds what people bought. */
export interface FailureText {
  type?: string;
  code?: string;
  status?: number;
  message?: string;
}

export function failureText(error: unknown): FailureText {
  const { type, code, status, message } = (error ?? {}) as Record<string, unknown>;
  return {
    ...(typeof type === 'string' && { type }),
    ...(typeof code === 'string' && { code }),
    ...(typeof status === 'number' && { status }),
    ...(typeof message === 'string' && { message }),
  };
}

/** Failures at the counter that somebody has to look into. */
@Injectable({ providedIn: 'root' })
export class TeamAlert {
  private readonly bridge = inject(DesktopBridge);

  /** Logs and reports a failure, and tells it to whoever stands at the till. */
  raise(code: string, error: unknown, context: Record<string, unknown> = {}): void {
    const text = failureText(error);
    report(code, text, context);
    const message = `เกิดข้อผิดพลาด โปรดติดต่อทีมผู้ดูแลระบบ ${code} (${JSON.stringify(text)})`;
    this.bridge.hostChannel?.send('app-alert', { message });
  }
}
