import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import type { MenuItem, MenuTemplate } from '../../../../contracts/channels';
import { Logger } from '../../../core/logger';
import { DesktopBridge } from '../desktop-bridge';
import { acceleratorText, isAccelerator } from './accelerators';

/** The application menu, as the host describes it. It takes no room in a window without a menu. */
@Component({
  selector: 'sv-menu-bar',
  templateUrl: './menu-bar-component.html',
  styleUrl: './menu-bar-component.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    '[class.empty]': '!menus().length',
    '(document:mousedown)': 'open.set(undefined)',
    '(document:keydown)': 'press($event)',
    '(window:blur)': 'open.set(undefined)',
  },
})
export class MenuBarComponent {
  protected readonly menus = signal<MenuTemplate>([]);
  protected readonly open = signal<number | undefined>(undefined);
  private readonly channel = inject(DesktopBridge).hostChannel;
  private readonly isMac = navigator.platform.startsWith('Mac');

  constructor() {
    this.channel?.on('app-menu', (_, menus) => this.menus.set(menus));
  }

  protected toggle(event: Event, index: number): void {
    // The field that is being edited keeps the focus: the edit commands are meant for it.
    event.preventDefault();
    event.stopPropagation();
    this.open.update(open => (open === index ? undefined : index));
  }

  protected choose(item: MenuItem): void {
    this.open.set(undefined);
    if (item.command) void edit(item.command);
    else this.channel?.send('app-menu', { id: item.id });
  }

  protected keysOf(item: MenuItem): string {
    return acceleratorText(item.accelerator, this.isMac);
  }

  protected press(event: KeyboardEvent): void {
    if (event.key === 'Escape') this.open.set(undefined);
    // The browser carries out the keys of the edit commands by itself.
    const items = this.menus().flatMap(menu => menu.items.filter(item => !item.command));
    const item = items.find(({ accelerator }) => accelerator && isAccelerator(event, accelerator, this.isMac));
    if (!item) return;
    event.preventDefault();
    this.choose(item);
  }
}

async function edit(command: NonNullable<MenuItem['command']>): Promise<void> {
  if (command !== 'paste') {
    document.execCommand(command);
    return;
  }
  try {
    document.execCommand('insertText', false, await navigator.clipboard.readText());
  } catch (error) {
    Logger.warn('The clipboard could not be read', error);
  }
}
