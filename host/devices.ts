/*
 * Answers the pages' requests about ports, printers, printing and the cash drawer. Each handler
 * does its work through the hardware classes or the parts it was given, then sends the outcome to
 * the window that asked; failures are turned into plain replies instead of being thrown. Drawer
 * pulses wait in a queue for each port, kept between requests.
 */
import type { HostToPage, PrintRequest } from '../contracts/channels';
import { CashDrawer, readCodes } from './hardware/cash-drawer';
import { Hardware } from './hardware/hardware';
import { t, type LangCode } from './i18n';
import type { Handlers } from './messages';
import type { PageLink } from './pages/page-link';
import type { Printers } from './printing/printers';
import type { Shell } from './shell';

export interface DeviceParts {
  shell: Shell;
  printers: Printers;
  /** Rejects with what the page is to hear. */
  print(request: PrintRequest): Promise<void>;
}

/**
 * The channels that answers go out on. Listing printers and printing share "app-printer", where
 * the reply's `action` tells them apart.
 */
type DeviceChannel = 'app-port' | 'app-cash-drawer' | 'app-printer';

/** Printers and the cash drawer, as the pages ask for them. Every question is answered, in the window that asked. */
export class Devices {
  /**
   * The last pulse of each port, as a promise that never rejects; the next pulse waits for it.
   */
  private readonly drawers = new Map<string, Promise<unknown>>();

  constructor(
    private readonly parts: DeviceParts,
    private readonly link: PageLink,
    private readonly language: () => LangCode,
  ) {}

  readonly handlers: Pick<Handlers, 'app-port' | 'app-cash-drawer' | 'app-get-printers' | 'app-print'> = {
    'app-port': async (_, windowId) => {
      try {
        this.answer(windowId, 'app-port', { action: 'got', message: await Hardware.getPorts() });
      } catch (error) {
        console.warn('get ports error', error);
        this.answer(windowId, 'app-port', { action: 'error', message: reason(error) });
      }
    },

    'app-cash-drawer': async ({ portName = '', byUSB = false, command }, windowId) => {
      try {
        // The codes are read inside the `try` as well, so a command that can't be read is answered
        // as an error and never joins the queue.
        await this.openDrawer(portName, byUSB, readCodes(command));
        this.answer(windowId, 'app-cash-drawer', { action: 'opened' });
      } catch (error) {
        this.answer(windowId, 'app-cash-drawer', { action: 'error', message: reason(error) });
      }
    },

    'app-get-printers': async (_, windowId) => {
      // A failed listing is answered like a computer without printers: the page gets an empty
      // list, and the cause is only logged.
      const printers = await this.parts.printers.list().catch((error: unknown) => {
        console.warn('The printers could not be listed', error);
        return [];
      });
      this.answer(windowId, 'app-printer', { action: 'got-printers', message: printers });
    },

    'app-print': async (request, windowId) => {
      try {
        // The dialog appears only when a printer is named and the request isn't silent. Otherwise
        // the request goes on unchanged.
        const isSilent = request.silent || !request.printerName;
        await this.parts.print(isSilent ? request : { ...request, printerName: await this.choosePrinter(request) });
        this.answer(windowId, 'app-printer', { action: 'printed' });
      } catch (error) {
        console.error('Print method error', reason(error));
        this.answer(windowId, 'app-printer', { action: 'print-error', message: reason(error) });
      }
    },
  };

  private answer<Channel extends DeviceChannel>(windowId: string, channel: Channel, reply: HostToPage[Channel]): void {
    this.link.send(windowId, channel, ...([reply] as never));
  }

  /** The print dialog: the computer's printers to choose from, the wanted one first at hand. */
  private async choosePrinter({ printerName = '' }: PrintRequest): Promise<string> {
    // Buttons stand in the order of the names, so the dialog's answer is also an index into them.
    // A wanted printer that isn't there gives -1, raised to 0 for the first button.
    const names = (await this.parts.printers.list()).map(printer => printer.name);
    const answer = await this.parts.shell.messageBox({
      type: 'question',
      title: t(this.language(), 'print_title'),
      message: t(this.language(), 'print_message'),
      buttons: [...names, t(this.language(), 'print_button_cancel')],
      defaultId: Math.max(names.indexOf(printerName), 0),
    });
    // Cancel comes after the names: with two printers it is button 2, where `names` holds nothing.
    // The error then reaches the page as "print-error".
    const chosen = names[answer];
    if (chosen === undefined) throw new Error('Print job canceled');
    return chosen;
  }

  /** One pulse at a time for each port: a second one would find the port taken. */
  private openDrawer(portName: string, byUSB: boolean, codes: number[]): Promise<object> {
    // Requests without a port name share the key "" and so wait for one another too.
    const opened = (this.drawers.get(portName) ?? Promise.resolve()).then(async () => {
      const drawer = new CashDrawer();
      await drawer.init(portName);
      return drawer.openCashDrawer(codes, byUSB);
    });
    // The queue keeps a version with the failure swallowed, so that one failed pulse doesn't block
    // those after it. The caller gets `opened` itself and still hears of the failure.
    this.drawers.set(
      portName,
      opened.catch(() => undefined),
    );
    return opened;
  }
}

/** An error as a page can read it: errors themselves have no fields that travel. */
function reason(error: unknown): unknown {
  // Anything thrown that isn't an `Error` is passed on as it is.
  return error instanceof Error ? { name: error.name, message: error.message } : error;
}
