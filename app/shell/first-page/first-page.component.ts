/*
 * Shows one line of state that turns from "…" into the application path when the host's `init`
 * message arrives. The page then answers with three messages of its own. Without a host channel it
 * stays at "…".
 */
import { Component, OnInit, inject, signal } from '@angular/core';
import type { MainWindowInit } from '../../../contracts/channels';
import { DesktopBridge, MenuBarComponent } from '../../platform/host';

/** Proves the way from a page to the host and back, with an account made up for it. */
@Component({
  selector: 'sv-root',
  imports: [MenuBarComponent],
  template: `<sv-menu-bar />
    <main>
      <h1>Savanto</h1>
      <p data-state>{{ state() }}</p>
    </main>`,
})
export class FirstPageComponent implements OnInit {
  protected readonly state = signal('…');
  private readonly bridge = inject(DesktopBridge);

  ngOnInit(): void {
    const host = this.bridge.hostChannel;
    if (!host) return;
    host.once('init', (_, init) => {
      this.state.set((init as MainWindowInit).appPath);
      host.send('finished-splash-screen');
      host.send('app-language', { code: 'th-TH' });
      host.send('init', { userUID: 'test' });
    });
    // Registered outside the `init` handler, so a quit is answered even if `init` never came.
    host.on('app-before-quit', () => host.send('renderer-db-closed'));
  }
}
